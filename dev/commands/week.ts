// `npm run week` lives four working weeks full of calls, with all that people do and say beside them, on a moved clock,
// and holds every word that was said against the minutes. It prints which calls were missed, cut, or mixed with something
// else, and what was recorded against the person's wish; nothing of it: exit 0. What nobody could have told is counted
// apart. `npm run week -- 1-20` lives other weeks, and `-- 7` the seventh alone, telling of each moment.
import { fileURLToPath } from "node:url";
import { answer, liveApart } from "../live-apart.ts";
import { type Lived, liveTheWeek, timeOf } from "../week/live.ts";

/** Each in a process of its own, so many at once. */
const AT_ONCE = 4;
const [asked = "1-4", isPart] = process.argv.slice(2);
const [first = 1, last] = asked.split("-").map(Number);

if (isPart) await answer(await liveTheWeek(first));

const apart = new Map<string, number>();
let isGood = true;
function tell(week: number, { calls, hours, faults }: Lived): void {
  console.log(`Week ${week}: ${calls} calls, ${Math.round(hours)} hours recorded`);
  for (const { at, what, why, excuse } of faults)
    if (excuse) apart.set(excuse, (apart.get(excuse) ?? 0) + 1);
    else {
      isGood = false;
      console.error(`✖ ${timeOf(at)} ${what}: ${why}`);
    }
}

if (last === undefined) tell(first, await liveTheWeek(first, console.log));
else {
  let next = first;
  const live = async () => {
    while (next <= last) {
      const week = next++;
      tell(week, await liveApart<Lived>(fileURLToPath(import.meta.url), week));
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, live));
}
for (const [excuse, times] of apart) console.log(`Apart, ${times} times: ${excuse}`);
if (isGood) console.log("Good weeks: every call was recorded, and only the calls.");
process.exit(isGood ? 0 : 1);
