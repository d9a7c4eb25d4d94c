// `npm run month-of-calls` lives a month of calls with eight ordinary people, on a moved clock. It prints each call that
// was missed, cut short, or recorded against somebody's wish; none: exit 0. `npm run month-of-calls -- 2-4` lives others.
import { fileURLToPath } from "node:url";
import { answer, liveApart } from "../live-apart.ts";
import { type Lived, liveTheMonth } from "../month-of-calls/live.ts";
import { PEOPLE } from "../month-of-calls/people.ts";

/** Each in a process of their own, so many at once. */
const AT_ONCE = 4;
const [asked = "1", isPart] = process.argv.slice(2);
if (isPart) await answer(await liveTheMonth(Number(asked)));

const [first = 1, last = first] = asked.split("-").map(Number);
const people = Object.keys(PEOPLE).length;
let next = first * people;
let isGood = true;
async function live(): Promise<void> {
  while (next < (last + 1) * people) {
    const { who, calls, harms } = await liveApart<Lived>(fileURLToPath(import.meta.url), next++);
    console.log(`${who}: ${calls} calls`);
    for (const harm of harms) console.error(`✖ ${harm}`);
    isGood &&= harms.length === 0;
  }
}
await Promise.all(Array.from({ length: AT_ONCE }, live));
if (isGood) console.log("A good month: every call was recorded, and none that wasn't to be.");
process.exit(isGood ? 0 : 1);
