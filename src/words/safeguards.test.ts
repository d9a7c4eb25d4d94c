import assert from "node:assert/strict";
import { test } from "node:test";
import { gapLabel, relaunchLine, timeOf } from "./safeguards.ts";

test("the line about a pause says why and for how many minutes, never zero", () => {
  const cases: [seconds: number, reason: string, lang: "en" | "ar", line: string][] = [
    [0, "manual", "en", "Paused · 1 min"],
    [90, "interruption", "en", "Paused · 2 min"],
    [200, "call", "en", "Paused for a phone call · 3 min"],
    [200, "call", "ar", "إيقاف مؤقت لمكالمة · 3 د"],
  ];
  for (const [seconds, reason, lang, line] of cases) assert.equal(gapLabel({ seconds, reason }, lang), line);
});

test("the minutes say when the microphone was lost, and nothing where it wasn't", () => {
  const times = [-3, 0, 59.9, 245, 3599, 3729].map(timeOf);
  assert.deepEqual(times, ["0:00", "0:00", "0:59", "4:05", "59:59", "1:02:09"]);
  assert.equal(relaunchLine({}), undefined);
  assert.equal(
    relaunchLine({ stoppedAfterRelaunch: { at: 65 } }, "ar"),
    "توقف التسجيل عند 1:05. يقتصر المحضر على ما سُجّل قبل ذلك.",
  );
});
