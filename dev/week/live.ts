import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { attempt } from "../../src/base/attempt.ts";
import { minutes, movedClock, seconds } from "../../src/base/testing/moved-clock.ts";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { openApplication } from "./application.ts";
import { createChance } from "./chance.ts";
import { playComputer } from "./computer.ts";
import { createPerson } from "./person.ts";
import { type Fault, faultsOf } from "./verdict.ts";

const DAYS = 5;
/** Linux keeps this folder in memory: a disk would take longer than all the rest. */
const MEMORY = "/dev/shm";
const MONDAY = Date.UTC(2026, 10, 2, 8, 30);

/** So long a recording may go on after its call, and after a "Still going", before somebody is asked. */
const RUN_ON_MS = minutes(16);

export type Lived = { calls: number; hours: number; faults: Fault[] };

/** Lives one working week, and answers what of it was recorded wrongly. The same seed gives the same week. */
export async function liveTheWeek(seed: number, tell: (line: string) => void = () => {}): Promise<Lived> {
  const home = mkdtempSync(join(existsSync(MEMORY) ? MEMORY : tmpdir(), "quorvel-week-"));
  const clock = movedClock(MONDAY);
  const say = (line: string) => tell(`${timeOf(clock.now())} ${line}`);
  const computer = playComputer(clock);
  const application = await openApplication(home, clock, computer);
  const { store, recording } = application;
  try {
    const person = createPerson({ clock, chance: createChance(seed), computer, application, say });
    const recorded = new Set<string>();
    const faults: Fault[] = [];
    /** The meeting that records now. */
    let current = "";
    let recordedSeconds = 0;
    /** How many they were when it began. */
    let secondsBefore = 0;
    /** When something last kept it from running on. */
    let keptAt = 0;
    clock.setInterval(() => {
      const now = clock.now();
      const id = store.active() && store.cur ? store.cur.id : "";
      const isNew = id !== current;
      if (isNew && current) {
        const endedBy = attempt(() => store.load(current))?.detect.endedBy ?? "?";
        say(`        it ends: ${endedBy}`);
        if (endedBy === "4h-limit" && recordedSeconds - secondsBefore < 4 * 3600 - 60)
          faults.push({ at: now, what: "cut short", why: `${current}, after four hours that weren't any` });
      }
      if (isNew) secondsBefore = recordedSeconds;
      if (isNew && id) say(`        ${id} records`);
      current = id;
      if (!id) return;
      const isAsking = recording.silence.view()?.phase === "asking";
      // Another page of the call's browser may speak to somebody, too.
      const isTalking = person.isWorking() || computer.holdsMicrophone(store.cur?.detect.bundle);
      if (isNew || store.cur?.paused || isAsking || isTalking) keptAt = now;
      else if (now - keptAt === RUN_ON_MS)
        faults.push({ at: keptAt, what: "ran on", why: `${id}, without a call or a question` });
      recordedSeconds++;
      recorded.add(id);
    }, seconds(1));
    person.attend();

    for (let day = 0; day < DAYS; day++) {
      let isOver = false;
      void person.liveUntil(MONDAY + day * minutes(24 * 60) + minutes(9.5 * 60)).then(() => {
        isOver = true;
      });
      while (!isOver) await clock.advance(minutes(1));
      if (!person.hasLeftOpen()) await clock.advance(minutes(20));
      // A week of sound would fill the memory.
      for (const id of recorded) rmSync(join(store.dir(id), "segments"), { recursive: true, force: true });
      clock.sleep(MONDAY + (day + 1) * minutes(24 * 60) - clock.now());
      application.wake();
    }
    await store.queue;
    const { scenes, unclear } = person;
    const meetings = [...recorded].flatMap((id) => attempt(() => store.load(id)) ?? []);
    return {
      calls: scenes.filter(({ kind }) => kind === "work").length,
      hours: recordedSeconds / 3600,
      faults: [...faults, ...faultsOf({ scenes, unclear, said: computer.said, meetings })],
    };
  } finally {
    application.end();
    await removeFolder(home);
  }
}

export const timeOf = (at: number) =>
  new Date(at).toUTCString().replace(/^(\w+), .* (\d\d:\d\d:\d\d) GMT$/, "$1 $2");
