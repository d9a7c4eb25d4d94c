import assert from "node:assert/strict";
import { test } from "node:test";
import { tr } from "./arabic.ts";
import {
  ENGINE_WAIT,
  FU_PAUSED,
  itemText,
  KIND,
  kindOf,
  MEET,
  neutralNote,
  noticeText,
  OFF,
  PENDING,
  REASONS,
} from "./status.ts";
import { OS_DIFF } from "./system.ts";

test("a notice with words of its own shows them, any other its text in the window's language", () => {
  const cases: [notice: Parameters<typeof noticeText>[0], ar: string, en: string][] = [
    [{ code: "too_short", text: "x" }, "قصير جدًا — لم يُحفظ", "Too short — not saved"],
    [
      { code: "restart_busy" },
      "أنه الاجتماع أولًا، ثم أعد تشغيل «كافو».",
      "Finish the meeting first, then restart Kavo.",
    ],
    [
      { code: "toString", text: "Something went wrong." },
      tr("Something went wrong.", "ar"),
      "Something went wrong.",
    ],
    ["Something went wrong.", tr("Something went wrong.", "ar"), "Something went wrong."],
    [{ code: "other" }, "", ""],
    [null, "", ""],
  ];
  assert.notEqual(tr("Something went wrong.", "ar"), "Something went wrong.");
  for (const [notice, ar, en] of cases)
    assert.deepEqual([noticeText(notice, "ar"), noticeText(notice, "en")], [ar, en]);
});

test("a failure that names a model, a provider or an account is said neutrally", () => {
  assert.equal(neutralNote("The Account is out of credit"), FU_PAUSED);
  assert.equal(neutralNote("Two accounts and some modeling"), "Two accounts and some modeling");
});

test("a follow-up's kind comes from its kind, else from its label", () => {
  const kinds = [{ kind: "ask" }, { kind: "x", label: "Check" }, { kind: "constructor" }, {}].map(kindOf);
  assert.deepEqual(kinds, ["ask", "check", "better", "better"]);
  assert.equal(itemText({ text: "", q: "Who pays?" }), "Who pays?");
});

test("every sentence that is kept in English alone has its Arabic", () => {
  const { micOff: _mac, micOffAr: _macAr, meetIcon: _icon, ...mac } = OS_DIFF.mac;
  const { micOff: _win, micOffAr: _winAr, meetIcon: _sign, ...win } = OS_DIFF.win;
  const texts = [
    ENGINE_WAIT,
    FU_PAUSED,
    ...[OFF, PENDING, KIND, mac, win].flatMap((table) => Object.values(table)),
    ...REASONS.map(([, label]) => label),
    ...MEET.flatMap(({ name, line }) => [name, line]),
  ];
  assert.deepEqual(
    texts.filter((text) => tr(text, "ar") === text),
    [],
  );
});
