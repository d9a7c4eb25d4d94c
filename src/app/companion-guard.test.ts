import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { test } from "node:test";
import { movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createAppLog } from "./app-log.ts";
import { createCompanionGuard } from "./companion-guard.ts";

test("a failed start is remembered and logged until the companion runs", async (t) => {
  const clock = movedClock(5000);
  const log = createAppLog({ file: join(tempFolder(t), "log"), clock });
  const guard = createCompanionGuard({ log, clock });
  const refused = Object.assign(new Error("x".repeat(200)), { code: "EPERM" });

  assert.equal(
    guard.start("updater", () => 7),
    7,
  );
  guard.ok("updater");
  assert.equal(
    guard.start("shiftkey", () => {
      throw refused;
    }),
    undefined,
  );
  assert.equal(await guard.start("window", () => Promise.reject("no display")), undefined);
  const missing = guard.start("calldetect", () => spawn("/no/such/companion"));
  guard.fail("calldetect", (await once(missing!, "error"))[0]);

  assert.deepEqual(guard.unavailable("shiftkey"), {
    helper: "shiftkey",
    code: "EPERM",
    message: "x".repeat(160),
    at: 5000,
  });
  assert.deepEqual(guard.list(), ["shiftkey", "window", "calldetect"]);
  guard.ok("calldetect");
  guard.ok("calldetect");
  assert.deepEqual(guard.list(), ["shiftkey", "window"]);
  assert.deepEqual(
    log.recent().map(({ lvl, ev, helper, code }) => [lvl, ev, helper, code]),
    [
      ["error", "helper.start_failed", "shiftkey", "EPERM"],
      ["error", "helper.start_failed", "window", ""],
      ["error", "helper.start_failed", "calldetect", "ENOENT"],
      ["info", "helper.started_again", "calldetect", undefined],
    ],
  );
});
