// `npm run week` lives four working weeks full of calls, with all that people play and say beside them, on a moved
// clock. It prints which calls were missed, cut short, recorded on or mixed with something else, and what was recorded
// that was no call; nothing of it: exit 0. `npm run week -- 7` lives the seventh week alone and tells of each moment.
import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";
import { type Lived, liveTheWeek, timeOf } from "../week/live.ts";

const WEEKS = [1, 2, 3, 4];
const [asked, isPart] = process.argv.slice(2);

/** Each in a process of its own: together they take as long as one. */
function liveApart(seed: number): Promise<Lived> {
  const args = [...process.execArgv, fileURLToPath(import.meta.url), String(seed), "part"];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  let said = "";
  child.stdout.on("data", (text) => {
    said += text;
  });
  return new Promise((done, fail) =>
    child.on("close", (code) =>
      code === 0 ? done(JSON.parse(said)) : fail(new Error(`Week ${seed} broke off.`)),
    ),
  );
}

if (isPart) {
  process.stdout.write(JSON.stringify(await liveTheWeek(Number(asked))), () => process.exit(0));
  await new Promise(() => {});
}
const lived = asked
  ? [await liveTheWeek(Number(asked), console.log)]
  : await Promise.all(WEEKS.map(liveApart));

lived.forEach(({ calls, hours, faults, excused }, index) => {
  console.log(`Week ${asked ?? WEEKS[index]}: ${calls} calls, ${Math.round(hours)} hours recorded`);
  for (const { at, what, why } of excused) console.log(`  ${timeOf(at)} ${what}: ${why}`);
  for (const { at, what, why } of faults) console.error(`✖ ${timeOf(at)} ${what}: ${why}`);
});
const isGood = lived.every(({ faults }) => faults.length === 0);
if (isGood) console.log("Good weeks: every call was recorded, and only the calls.");
process.exit(isGood ? 0 : 1);
