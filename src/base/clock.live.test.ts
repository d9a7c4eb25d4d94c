import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { test } from "node:test";
import { pathToFileURL } from "node:url";

test("the time awake stands still while the computer sleeps, and a long wait counts whole", async (t) => {
  const clock = pathToFileURL(join(import.meta.dirname, "clock.ts")).href;
  const program = `const { systemClock } = await import(${JSON.stringify(clock)});
    const began = systemClock.awake();
    process.stdin.on("data", () => console.log(systemClock.awake() - began));
    console.log(0);`;
  const child = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", program], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  t.after(() => child.kill("SIGKILL"));
  const answers = createInterface({ input: child.stdout })[Symbol.asyncIterator]();
  await answers.next();
  const awakeSeconds = async () => {
    child.stdin.write("?");
    return Math.round(Number((await answers.next()).value) / 1000);
  };
  const forSeconds = (seconds: number) => new Promise((done) => setTimeout(done, 1000 * seconds));

  // Nobody looks at it meanwhile.
  await forSeconds(12);
  assert.equal(await awakeSeconds(), 12);
  child.kill("SIGSTOP");
  await forSeconds(12);
  child.kill("SIGCONT");
  const awake = await awakeSeconds();
  assert.ok(awake === 12 || awake === 13, `${awake} s`);
});
