import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { movedClock, settle } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createPi, type PiDeps } from "./summarizer.ts";

/** A program in the place of the model's: what it does is the code given. */
function pi(t: { after(run: () => void): void }, code: string, deps: Partial<PiDeps> = {}) {
  const file = join(tempFolder(t), "pi.cjs");
  writeFileSync(file, code);
  return createPi({
    program: [process.execPath, file],
    environment: () => ({ env: { KEY: "k" }, cloud: false }),
    ...deps,
  });
}

test("the program gets the texts, however long they are", async (t) => {
  const echo = `
    let input = "";
    process.stdin.setEncoding("utf8").on("data", (text) => (input += text));
    process.stdin.on("end", () => console.log(JSON.stringify([process.env.KEY, input, ...process.argv.slice(2)])));`;
  const first = ["-p", "--no-tools", "--no-session", "--mode", "text"];
  const short = await pi(t, echo)("sys", "--prompt ”x”");
  assert.deepEqual(JSON.parse(short), ["k", "", ...first, "--system-prompt", "sys", "--prompt ”x”"]);

  const transcript = "نص طويل ".repeat(20_000);
  const cloud = pi(t, echo, { environment: () => ({ env: {}, cloud: true }) });
  const [, input, ...args] = JSON.parse(await cloud("sys", transcript));
  assert.equal(input, transcript);
  assert.deepEqual(args, [...first, "--model", "deepseek/deepseek-flash", "--system-prompt", "sys"]);
});

test("a program that fails says why", async (t) => {
  const cases: [string, RegExp][] = [
    ["console.error('x'.repeat(400) + ' no key'); process.exit(3)", /^Error: x{293} no key$/],
    ["process.exit(4)", /^Error: pi exited 4$/],
    ["console.log('  ')", /^Error: pi exited 0$/],
  ];
  for (const [code, why] of cases) await assert.rejects(pi(t, code)("s", "p"), why);
  await assert.rejects(pi(t, "", { program: [join(tempFolder(t), "none")] })("s", "p"), /ENOENT/);
});

test("a program that never ends is ended", async (t) => {
  const clock = movedClock();
  const answer = pi(t, "setInterval(() => {}, 1000)", { clock })("s", "p", 5000);
  const failed = assert.rejects(answer, /^Error: summary timed out$/);
  await settle();
  await clock.advance(5000);
  await failed;
});
