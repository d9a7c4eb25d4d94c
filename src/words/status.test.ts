import assert from "node:assert/strict";
import { test } from "node:test";
import { tr } from "./arabic.ts";
import { FU_PAUSED, itemText, kindLabel, kindOf, neutralNote, noticeText } from "./status.ts";

test("a notice with words of its own shows them, any other its text in the window's language", () => {
  const cases: [notice: Parameters<typeof noticeText>[0], ar: string, en: string][] = [
    [{ code: "too_short", text: "x" }, "قصير جدًا — لم يُحفظ", "Too short — not saved"],
    [
      { code: "restart_busy", text: "" },
      "أنهِ الاجتماع أولًا، ثم أعد تشغيل «كافو».",
      "Finish the meeting first, then restart Kavo.",
    ],
    [
      { code: "toString", text: "Something went wrong." },
      tr("Something went wrong.", "ar"),
      "Something went wrong.",
    ],
    [{ code: "other", text: "" }, "", ""],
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

test("a known label is said in the window's language, and an unknown one stays as the server sent it", () => {
  const labels = [{ kind: "check" }, { label: "Ask" }, { kind: "ask", label: "Idea" }];
  assert.deepEqual(
    labels.map((item) => kindLabel(item, "ar")),
    ["تحقّق", "سؤال", "Idea"],
  );
});
