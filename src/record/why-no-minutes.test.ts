import assert from "node:assert/strict";
import { test } from "node:test";
import { unreadText } from "../words/missing-transcript.ts";
import { aMeeting } from "./testing/a-meeting.ts";
import { NOBODY_HERE, whyNoMinutes } from "./why-no-minutes.ts";

test("a meeting lacks one thing for its minutes, also where some of its sound could not be read", () => {
  const finishRetry = { code: "network", n: 1, at: 0 };
  const error = "Summary failed: the server could not be reached. The transcript is saved; use Regenerate.";
  for (const [why, meeting] of [
    [undefined, { status: "summarizing" as const }],
    ["a yes", { pending: "local" as const }],
    ["a person", { error: NOBODY_HERE.SIGNED_OUT }],
    ["a person", { error: `${NOBODY_HERE.SIGNIN} ${unreadText(2)}` }],
    ["the connection", { error, finishRetry }],
    ["the speech engine", { error: unreadText(1) }],
    ["too little said", { error: "Not enough speech for minutes", errorCode: "not_enough_speech" }],
    ["refused", { error }],
  ] as const)
    assert.equal(whyNoMinutes(aMeeting({ status: "done", summary: null, ...meeting })), why);
});
