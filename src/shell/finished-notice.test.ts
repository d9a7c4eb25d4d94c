import assert from "node:assert/strict";
import { test } from "node:test";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { tr } from "../words/arabic.ts";
import { copy } from "../words/desktop.ts";
import { createFinishedNotice } from "./finished-notice.ts";

test("who hears that the minutes are ready hears what they lack", () => {
  const told: string[] = [];
  const inPill: (string | undefined)[] = [];
  const asked = new Set<string>();
  const { startedAt } = aMeeting();
  const tell = createFinishedNotice({
    isAskedFor: (id) => asked.has(id),
    now: () => startedAt + 25 * 3_600_000,
    words: () => copy("ar"),
    lang: () => "ar",
    say: (sentence) => tr(sentence, "ar"),
    meetingNote(_title, body, _id, short) {
      told.push(body);
      inPill.push(short);
    },
  });
  const summary = { title: "Plan" } as never;
  const today = startedAt + 3_600_000;
  tell(aMeeting({ id: "a", startedAt: today, summary, segments: [aPiece()] }));
  tell(aMeeting({ id: "held", startedAt: today, summary, segments: [aPiece()], pending: "local" }));
  tell(
    aMeeting({ id: "b", startedAt: today, summary, segments: [aPiece(), aPiece({ i: 1, status: "error" })] }),
  );
  const ready = "المحضر جاهز. انقر لفتحه.";
  const lacking = "تعذّر تحويل جزء من التسجيل إلى نص. استخدم «إعادة الإنشاء» للمحاولة مرة أخرى.";
  assert.deepEqual(told.splice(0), [ready, `${ready} ${lacking}`]);
  assert.deepEqual(inPill, ["المحضر جاهز.", `المحضر جاهز. ${lacking}`], "it lets clicks through");

  const old = aMeeting({ id: "old", summary, segments: [aPiece()] });
  tell(old);
  assert.deepEqual(told, [], "minutes of days without a connection come by the dozen");
  asked.add("old");
  tell(old);
  assert.deepEqual(told, [ready]);
});
