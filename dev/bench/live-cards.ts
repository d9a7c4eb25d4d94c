import { performance } from "node:perf_hooks";
import { breathe } from "../../src/base/breathe.ts";
import { pass } from "../../src/insight/index.ts";
import type { EarlierMeeting, MeetingRecord } from "../../src/record/index.ts";

const LINES = 2500; // three hours of talk
const THINGS = "branches contracts invoices trucks chairs permits offices lawyers servers customers".split(
  " ",
);
const DOINGS = "open sign pay for order check renew move call deliver paint".split(" ");
const ARABIC = "نفتح نوقع ندفع نطلب نراجع نجدد ننقل نكلم نسلم نجهز".split(" ");

const runs = [await wholeMeeting(1), await wholeMeeting(2), await wholeMeeting(3)];
// Another program can hold up any turn, but hardly in each run.
const longest = (of: "first" | "later") => Math.min(...runs.map((run) => run[of])).toFixed(1);
console.log(`  a live pass late in a three-hour meeting holds the event loop for ${longest("later")} ms`);
console.log(`    at the longest, one that has to read all its lines for ${longest("first")} ms (goal 16 ms)`);

/** The longest turn of the event loop in the first pass of a run, and in the five after it. */
async function wholeMeeting(run: number) {
  const meeting = { segments: [{ lines: [] as object[] }] } as unknown as MeetingRecord;
  const say = (from: number, to: number) => {
    for (let n = from; n < to; n++)
      meeting.segments[0]!.lines.push({ t: n * 4, text: `${line(n)} of ${run}` });
  };
  say(0, LINES);
  const first = await longestTurn(() => onePass(meeting));
  let later = 0;
  for (let n = 0; n < 5; n++) {
    say(LINES + n * 12, LINES + n * 12 + 12);
    later = Math.max(later, await longestTurn(() => onePass(meeting)));
  }
  return { first, later };
}

function line(n: number): string {
  return n % 3 === 0
    ? `${ARABIC[n % 10]} ${n % 700} فرع في الرياض وبعدين نشوف الميزانية مع الفريق رقم ${n}`
    : `Then we ${DOINGS[n % 10]} ${n % 900} ${THINGS[(n >> 3) % 10]} in the ${n % 7} region, said colleague ${n}`;
}

/** The model notices something in eight of the new lines, and finds every candidate worth showing. */
async function onePass(meeting: MeetingRecord): Promise<void> {
  const earlier: EarlierMeeting[] = Array.from({ length: 7 }, (_, i) => ({
    ref: `m${i + 1}`,
    id: String(i),
    title: `Rollout ${i}`,
    date: "2026-01-01",
    summary: "",
    decisions: THINGS.map((thing, k) => `We ${DOINGS[k]} ${i * 31 + 40} ${thing} in the region`),
    open: THINGS.map((thing) => ({ task: `Prepare the ${thing} for the region`, owner: "Sara" })),
  }));
  await pass({
    meeting,
    earlier,
    ms: 1000,
    now: () => Date.now(),
    isWanted: () => true,
    isGone: () => false,
    ask: async (_system, prompt) => {
      await breathe();
      const lines = [...prompt.matchAll(/^\[(\d+:\d\d)\] (.*)$/gm)].slice(-10, -2);
      const answer = prompt.includes("\nTASK detect\n")
        ? {
            opportunities: lines.map(([, at, text]) => ({
              kind: "question",
              type: "conflict",
              text,
              at,
              rec: "m1.d0",
            })),
          }
        : {
            same: true,
            said: lines[5]![2],
            rec: "We open",
            differs: true,
            purpose: false,
            settled: false,
            owner: null,
            conseq: true,
            worth: true,
          };
      await breathe();
      return JSON.stringify(answer);
    },
  });
}

async function longestTurn(run: () => Promise<void>): Promise<number> {
  let longest = 0;
  let isOver = false;
  const over = run().finally(() => {
    isOver = true;
  });
  while (!isOver) {
    const began = performance.now();
    await breathe();
    longest = Math.max(longest, performance.now() - began);
  }
  await over;
  return longest;
}
