import assert from "node:assert/strict";
import { test } from "node:test";
import { uploadable } from "./allowed-events.ts";
import { writingEvent } from "./writing-event.ts";

test("a rewrite is told by its outcome and in buckets, and all of it may be sent", () => {
  const cases: [record: Record<string, unknown>, told: string][] = [
    [
      { outcome: "replaced", selection: true, ms: 999, chars: 0, engine: "server", app: "Mail" },
      "info ok selection lt1s 0 server",
    ],
    [{ outcome: "replaced", selection: false, ms: 1000, chars: 99 }, "info ok field lt3s lt100"],
    [{ outcome: "same", ms: 8000, chars: 6000, engine: "x".repeat(25) }, "info same ge8s ge6k"],
    [{ outcome: "skipped", why: "secure", ms: -1 }, "info secure_field"],
    [{ outcome: "skipped", why: "constructor" }, "warn unreadable"],
    [{ outcome: "failed", why: "limit", engine: "Server" }, "warn limit"],
    [{ outcome: "failed", why: "error" }, "error server_error"],
  ];
  for (const [record, told] of cases) {
    const event = writingEvent(record)!;
    assert.equal([event.level, ...Object.values(event.fields)].join(" "), told);
    const sent = uploadable({ at: "", meetingId: undefined, ...event });
    assert.deepEqual(sent?.fields, event.fields);
  }
  assert.deepEqual([null, "replaced", {}, { outcome: "new" }].map(writingEvent), [null, null, null, null]);
});
