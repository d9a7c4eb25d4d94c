// `npm run months` lives two months of two computers, a phone and a colleague who keep their meetings in one folder, which a
// service syncs late and in parts, while people write in the files every day. It holds the files against what was really
// said and typed; nothing is missing: exit 0. `npm run months -- 7` lives the seventh two months alone and tells of each
// change; `npm run months -- 7 FOLDER` goes on in the homes that an earlier life has left there.
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { type Lived, liveDays } from "../months/live.ts";

const LIVES = [1, 2, 3, 4];
const DAYS = 60;
/** Linux keeps this folder in memory: a disk would take longer than all the rest. */
const MEMORY = "/dev/shm";
const [asked, given] = process.argv.slice(2);
const isPart = given === "part";

async function live(seed: number, tell: (line: string) => void): Promise<Lived> {
  const kept = !isPart && given ? resolve(given) : undefined;
  if (kept) mkdirSync(kept, { recursive: true });
  const home = kept ?? mkdtempSync(join(existsSync(MEMORY) ? MEMORY : tmpdir(), "quorvel-months-"));
  try {
    return await liveDays(seed, { home, days: DAYS, tell });
  } finally {
    if (!kept) await removeFolder(home);
  }
}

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
      code === 0 ? done(JSON.parse(said)) : fail(new Error(`Life ${seed} broke off.`)),
    ),
  );
}

if (isPart) {
  const lived = await live(Number(asked), () => {});
  process.stdout.write(JSON.stringify(lived), () => process.exit(0));
  await new Promise(() => {});
}
const lives = asked ? [await live(Number(asked), console.log)] : await Promise.all(LIVES.map(liveApart));
lives.forEach(({ policy, meetings, typed, copies, excused, faults }, index) => {
  const what = `${meetings} meetings, ${typed} notes typed by hand, ${copies} copies beside a file`;
  console.log(`Life ${asked ?? LIVES[index]}, with a service that ${policy}: ${what}`);
  for (const why of excused) console.log(`  ${why}: the service has dropped one of two changes`);
  for (const why of faults) console.error(`✖ ${why}`);
});
const isGood = lives.every(({ faults }) => faults.length === 0);
if (isGood)
  console.log("Good months: every word that was said or typed is there, and nobody's files have moved.");
process.exit(isGood ? 0 : 1);
