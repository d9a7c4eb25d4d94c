/*
 * Checks with real processes that a program run through `spawnWatched` ends with its child or with
 * the application. The stubborn program writes its id to a file; the tests wait for that file,
 * kill something, and poll `lives` until the id is gone. The time limits tell the two ways of
 * ending apart: the shell's trap acts at once, its look every 2 s.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { spawnWatched } from "./guarded-child.ts";

/** A program that ignores every polite request to end, as a hanging speech server does, and writes its id. */
const STUBBORN = 'trap "" TERM INT HUP; echo $$ > "$1.new"; mv "$1.new" "$1"; while :; do sleep 0.1; done';

/** Whether the program still runs. On Linux one that has ended keeps its id until its parent takes notice. */
function lives(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and throws when there is no such process.
    process.kill(pid, 0);
    return process.platform !== "linux" || !readFileSync(`/proc/${pid}/stat`, "utf8").includes(") Z ");
  } catch {
    return false;
  }
}

test("killing the child ends its program, and a program's own end brings its code", async (t) => {
  const note = join(tempFolder(t), "pid");
  // The word after the script becomes `$0`, so the note's path arrives as `$1`.
  const child = spawnWatched(process.pid, "/bin/sh", ["-c", STUBBORN, "stubborn", note]);
  await until(() => existsSync(note), "the program");
  const program = Number(readFileSync(note, "utf8"));
  const killedAt = Date.now();
  child.kill();
  await once(child, "exit");
  await until(() => !lives(program), "the end of the program");
  // The limit lies below the 2 s between looks, so a pass normally means the trap did it.
  assert.ok(Date.now() - killedAt < 1500, "at once, not at the watcher's next look");

  const [code] = await once(spawnWatched(process.pid, "/bin/sh", ["-c", "exit 3"]), "exit");
  assert.equal(code, 3);
});

test("an application killed with signal 9 leaves no program behind", async (t) => {
  const note = join(tempFolder(t), "pid");
  const module = pathToFileURL(join(import.meta.dirname, "guarded-child.ts")).href;
  // The watcher gets the id of this separate process, not of the test, so killing it counts as the
  // application's end.
  const start = `const { spawnWatched } = await import(${JSON.stringify(module)});
    spawnWatched(process.pid, "/bin/sh", ${JSON.stringify(["-c", STUBBORN, "stubborn", note])});`;
  const app = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", start], {
    stdio: "inherit",
  });
  await until(() => existsSync(note), "the program");
  const program = Number(readFileSync(note, "utf8"));
  // Makes sure the program ran at all; otherwise the wait below would prove nothing.
  assert.ok(lives(program));
  const killedAt = Date.now();
  app.kill("SIGKILL");
  await until(() => !lives(program), "the end of the program");
  assert.ok(Date.now() - killedAt < 6000, "the watcher looks every 2 s");
});
