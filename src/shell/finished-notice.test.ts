import assert from "node:assert/strict";
import { test } from "node:test";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { tr } from "../words/arabic.ts";
import { copy } from "../words/desktop.ts";
import { createFinishedNotice } from "./finished-notice.ts";

test("who hears that the minutes are ready hears what they lack", () => {
  const told: string[] = [];
  const tell = createFinishedNotice({
    words: () => copy("ar"),
    lang: () => "ar",
    say: (sentence) => tr(sentence, "ar"),
    meetingNote: (_title, body) => told.push(body),
  });
  const summary = { title: "Plan" } as never;
  tell(aMeeting({ id: "a", summary, segments: [aPiece()] }));
  tell(aMeeting({ id: "held", summary, segments: [aPiece()], pending: "local" }));
  tell(aMeeting({ id: "b", summary, segments: [aPiece(), aPiece({ i: 1, status: "error" })] }));
  const ready = "المحضر جاهز. انقر لفتحه.";
  const lacking = "تعذّر تحويل جزء من التسجيل إلى نص. استخدم «إعادة الإنشاء» للمحاولة مرة أخرى.";
  assert.deepEqual(told, [ready, `${ready} ${lacking}`]);
});
