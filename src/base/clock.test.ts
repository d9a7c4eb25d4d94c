import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";

test("timers that still run don't keep the application alive", () => {
  const clock = pathToFileURL(join(import.meta.dirname, "clock.ts")).href;
  const program = `const { systemClock } = await import(${JSON.stringify(clock)});
    systemClock.setTimeout(() => {}, 600_000);
    systemClock.setInterval(() => {}, 600_000);
    console.log("both run");`;
  const { status, stdout } = spawnSync(
    process.execPath,
    ["--import", "tsx", "--input-type=module", "-e", program],
    { encoding: "utf8", timeout: 60_000 },
  );
  assert.deepEqual([status, stdout], [0, "both run\n"]);
});
