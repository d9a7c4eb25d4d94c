import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { minutes, movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { crashReport, createRunState, rendererReport } from "./run-marker.ts";

test("a run that crashed is reported at the next launch, one that quit is not", async (t) => {
  const file = join(tempFolder(t), ".quorvel", "run-state.json");
  const clock = movedClock();
  let build = "";
  const run = () => createRunState({ file, version: "0.1.16 (Beta)", build: () => build, clock });

  const crashed = run();
  assert.equal(crashReport(crashed.launch()), null);
  build = "A1b2";
  crashed.setRecording(true);
  await clock.advance(minutes(10));

  const next = run();
  assert.deepEqual(crashReport(next.launch(), clock.now()), {
    kind: "main",
    code: "unclean_exit",
    version: "0.1.16_beta",
    build: "a1b2",
    recording: true,
    upSecs: 600,
  });
  assert.equal(next.clean("Session End!"), true);
  assert.deepEqual([next.active(), next.clean("quit")], [false, false]);
  next.setRecording(true);
  const last = run().launch();
  assert.deepEqual([last?.state, last?.why], ["stopped", "session_end"]);
  assert.equal(crashReport(last), null);

  writeFileSync(file, "[]");
  assert.equal(run().launch(), null);
});

test("only a process that failed is reported", () => {
  assert.equal(rendererReport("renderer", { reason: "killed", exitCode: 9 }), null);
  assert.equal(rendererReport("renderer", { reason: "clean-exit", exitCode: 0 }), null);
  assert.deepEqual(rendererReport("", { reason: "oom" }), { kind: "renderer", code: "oom" });
  assert.deepEqual(rendererReport("GPU", { reason: "launch-failed", exitCode: 1003 }), {
    kind: "gpu",
    code: "launch-failed",
    status: 1003,
  });
});
