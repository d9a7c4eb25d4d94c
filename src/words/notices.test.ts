import assert from "node:assert/strict";
import { test } from "node:test";
import { tr } from "./arabic.ts";
import { noticeText } from "./notices.ts";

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
