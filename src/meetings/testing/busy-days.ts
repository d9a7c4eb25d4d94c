// A process of its own that records, pauses, renames, ends and regenerates meetings as fast as it can, until somebody
// kills it. Its arguments are the folder it works in and a number that decides what it does. It prints each piece that
// was saved.
import { join } from "node:path";
import { systemClock } from "../../base/clock.ts";
import { addGap, type MeetingRecord } from "../../record/index.ts";
import { ended } from "./ended.ts";
import { hearNumber, soundOf } from "./numbered-sound.ts";
import { pipeline, testStore } from "./test-store.ts";

const [home = "", seed = "1"] = process.argv.slice(2);
let state = Number(seed);
/** The same number always leads to the same days. */
function random(below: number): number {
  state = (state * 1103515245 + 12345) % 2147483648;
  return Math.floor((state / 2147483648) * below);
}

let written = 0;
const { store } = testStore(
  { after() {} },
  {
    home,
    clock: systemClock,
    createLive: () => pipeline(hearNumber),
    summarizer: async () => {
      written++;
      const tasks = ["Pay", "Call Omar", "Send"].slice(random(3));
      return JSON.stringify({
        title: `Plan ${random(4)}`,
        decisions: [`Version ${seed}.${written}`],
        actionItems: tasks.map((task) => ({ task })),
      });
    },
  },
);
store.exportRoot = () => join(home, "Meetings");
store.isFlat = () => true;

function pause(meeting: MeetingRecord): void {
  meeting.paused = { reason: "manual", since: Date.now(), at: meeting.elapsed, keep: true };
  store.save(meeting);
  delete meeting.paused;
  addGap(meeting, { t0: meeting.elapsed, at: Date.now(), pause: { seconds: 5, reason: "manual" } });
  store.save(meeting);
}

const breathe = () => new Promise((next) => setImmediate(next));

console.log("ready");
for (let n = Number(seed) * 1000; ; ) {
  const meeting = store.start({ lang: "en" });
  for (let left = 2 + random(5); left > 0; left--) {
    const at = meeting.elapsed;
    store.segment(meeting.segments.length, soundOf(++n), at, left === 1, at + 1);
    console.log(`${meeting.id} ${n}`);
    store.tick(at + 1);
    if (random(3) === 0) await breathe();
    if (left > 1 && random(4) === 0) pause(meeting);
    if (left > 1 && random(4) === 0) store.rename(meeting.id, `Renamed ${random(3)}`);
  }
  if (random(3) > 0) await ended(store);
  const finished = store.list().filter(({ status }) => status === "done");
  for (const { id } of finished.slice(0, 2 + random(3))) {
    if (random(2) === 0) store.rename(id, `Renamed ${random(3)}`);
    if (random(3) === 0) store.setTodo(id, random(3), random(2) === 0);
    if (random(2) === 0) await store.regen(id);
  }
  await breathe();
}
