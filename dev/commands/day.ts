// `npm run day` lives ten minutes in the whole application, at the speed of real life and with all that goes wrong in
// a day. It prints what was said and isn't in the minutes, what stands there twice or out of order, and each notice
// that told something untrue; nothing of it: exit 0.
import { buildPages } from "../build/pages.ts";
import { liveTheDay } from "../day/live.ts";

await buildPages(process.cwd(), "dist/day");
const wrong = await liveTheDay(console.log).catch((error: unknown) => [String(error)]);
for (const line of wrong) console.error(`✖ ${line}`);
console.log(wrong.length === 0 ? "A good day: every word is in the minutes, and every notice was true." : "");
process.exit(wrong.length === 0 ? 0 : 1);
