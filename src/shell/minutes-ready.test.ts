import assert from "node:assert/strict";
import { test } from "node:test";
import type { MeetingSummary } from "../record/index.ts";
import { createAnnouncer, readyNotice } from "./minutes-ready.ts";

const summary = (title: string) => ({ title }) as MeetingSummary;

test("minutes are announced once, and again when they are new", () => {
  const { shouldNotify } = createAnnouncer();
  const meeting = { id: "a", status: "done", summary: summary("One") } as const;
  const cases: [Parameters<typeof shouldNotify>[0], boolean][] = [
    [meeting, true],
    [{ ...meeting, summary: summary("One") }, false],
    [{ ...meeting, summary: summary("Two") }, true],
    [{ ...meeting, id: "b", quiet: true }, false],
    [{ ...meeting, id: "c", summary: null }, false],
    [{ ...meeting, id: "d", status: "summarizing" }, false],
  ];
  assert.deepEqual(
    cases.map(([given]) => shouldNotify(given)),
    cases.map(([, told]) => told),
  );
});

test("the notification names the meeting, and says nothing of its minutes", () => {
  assert.equal(readyNotice({ title: ` Budget \n ${"x".repeat(200)}` }, "en").title.length, 120);
  assert.deepEqual(readyNotice({ title: " " }, "ar"), {
    title: "المحضر جاهز",
    body: "يمكنك فتح «كافو» لعرض محضر الاجتماع.",
    inPill: "يمكنك فتح «كافو» لعرض محضر الاجتماع.",
  });
});
