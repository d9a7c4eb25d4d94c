import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { minutes, movedClock } from "../../src/base/testing/moved-clock.ts";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { createChance } from "../chance.ts";
import { NOTE_MS } from "./application.ts";
import { PEOPLE } from "./people.ts";
import { createPerson } from "./person.ts";
import { harmsOf } from "./verdict.ts";

const MONDAY = Date.UTC(2026, 10, 2, 8, 45);
const DAYS = 22;

export type Lived = { who: string; calls: number; harms: string[] };

/** One of eight people lives a month of working days; the same seed gives the same month. */
export async function liveTheMonth(seed: number): Promise<Lived> {
  const people = Object.entries(PEOPLE);
  const [who, habits] = people[seed % people.length]!;
  const folder = mkdtempSync(join(tmpdir(), "quorvel-month-"));
  const clock = movedClock(MONDAY);
  const { calls, recorded, plan } = createPerson({ habits, chance: createChance(seed), clock, folder });
  try {
    for (let day = 0; day < DAYS; day++) {
      const weekends = Math.floor(day / 5);
      clock.sleep(MONDAY + minutes(24 * 60) * (day + 2 * weekends) - clock.now());
      for (const { at, run } of plan(clock.now())) {
        await clock.advance(Math.max(0, at - clock.now()));
        run();
      }
      await clock.advance(minutes(30));
    }
  } finally {
    await removeFolder(folder);
  }
  const meetingAt = (at: number) => recorded.get(Math.floor(at / NOTE_MS));
  return {
    who,
    calls: calls.filter(({ isPrivate }) => !isPrivate).length,
    harms: harmsOf(calls, meetingAt),
  };
}
