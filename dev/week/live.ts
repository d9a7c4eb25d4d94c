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
import { type Fault, faultsOf, type Recorded } from "./verdict.ts";

const DAYS = 5;
/** Linux keeps this folder in memory: a disk would take longer than all the rest. */
const MEMORY = "/dev/shm";
const MONDAY = Date.UTC(2026, 10, 2, 8, 30);

export type Lived = { calls: number; hours: number; faults: Fault[]; excused: Fault[] };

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
    const recorded = new Map<string, Recorded>();
    let isRecording = false;
    clock.setInterval(() => {
      if (!store.cur || !store.active()) {
        if (isRecording) say(`        it ends: ${store.cur?.detect.endedBy ?? "discarded"}`);
        isRecording = false;
        return;
      }
      isRecording = true;
      const { id } = store.cur;
      const meeting = recorded.get(id) ?? { id, seconds: [] };
      if (!recorded.has(id)) say(`        ${id} records`);
      recorded.set(id, meeting);
      meeting.seconds.push({
        at: clock.now(),
        isAsking: recording.silence.view()?.phase === "asking",
        isPaused: store.cur.paused !== undefined,
      });
    }, seconds(1));
    void person.answers();

    for (let day = 0; day < DAYS; day++) {
      let isOver = false;
      void person.liveUntil(MONDAY + day * minutes(24 * 60) + minutes(9.5 * 60)).then(() => {
        isOver = true;
      });
      while (!isOver) await clock.advance(minutes(1));
      await clock.advance(minutes(20));
      // A week of sound would fill the memory.
      for (const id of recorded.keys())
        rmSync(join(store.dir(id), "segments"), { recursive: true, force: true });
      clock.sleep(MONDAY + (day + 1) * minutes(24 * 60) - clock.now());
    }
    await store.queue;
    const hours = [...recorded.values()].reduce((sum, { seconds }) => sum + seconds.length, 0) / 3600;
    const { calls } = person;
    const found = faultsOf({
      calls,
      recorded: [...recorded.values()],
      minutes: (id) => attempt(() => store.load(id)),
    });
    return { calls: calls.filter(({ isPrivate }) => !isPrivate).length, hours, ...found };
  } finally {
    application.end();
    await removeFolder(home);
  }
}

export const timeOf = (at: number) =>
  new Date(at).toUTCString().replace(/^(\w+), .* (\d\d:\d\d:\d\d) GMT$/, "$1 $2");
