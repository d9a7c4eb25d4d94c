// `npm run months-of-files` lives two months of two computers, a phone and a colleague who keep their meetings in one folder,
// which a service syncs late and in parts, while people write in the files every day. It holds the files against what was
// really said and typed; nothing is missing: exit 0. `npm run months-of-files -- 7` lives the seventh two months alone and
// tells of each change; `npm run months-of-files -- 7 FOLDER` goes on in the homes that an earlier life has left there.
import { existsSync, mkdirSync, mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { answer, liveApart } from "../live-apart.ts";
import { type Lived, liveDays } from "../months-of-files/live.ts";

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

if (isPart) await answer(await live(Number(asked), () => {}));
const lives = asked
  ? [await live(Number(asked), console.log)]
  : await Promise.all(LIVES.map((seed) => liveApart<Lived>(fileURLToPath(import.meta.url), seed)));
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
