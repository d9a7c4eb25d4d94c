// `npm run call` plays a call for the application that `npm start` has opened: it is joined, lasts, and is left.
// `npm run call -- zoom 120`: another application (teams, zoom, meet, facetime), and for how many seconds.
import { platform } from "../../src/platform/index.ts";
import { CALLS, type CallName, computerIn, playCalls } from "../calls/computer.ts";

const words = process.argv.slice(2);
const given = words.find((word) => !Number(word)) ?? "teams";
const seconds = words.map(Number).find((number) => number > 0) ?? 60;
if (!Object.hasOwn(CALLS, given)) {
  console.error(`Nobody knows "${given}". There are: ${Object.keys(CALLS).join(", ")}.`);
  process.exit(2);
}
const name = given as CallName;
const { join, leave } = playCalls(computerIn(platform.dataDir()));

const hangUp = () => {
  leave(name);
  console.log(
    "The call is over. Its recording ends by itself: Teams' within seconds, any other's after a minute.",
  );
  process.exit(0);
};
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, hangUp);
join(name);
console.log(`A call in ${given}, for ${seconds} seconds; Ctrl+C hangs up. The countdown comes after eight.`);
setTimeout(hangUp, seconds * 1000);
