// A process of its own that records six pieces and then waits to be killed. Its argument is the folder it works in.
import { settle } from "../../base/testing/moved-clock.ts";
import { pipeline, sound, testStore } from "./test-store.ts";

let n = 0;
const { store } = testStore(
  { after() {} },
  { home: process.argv[2]!, createLive: () => pipeline(() => `This is sentence ${++n}`) },
);
const meeting = store.start({ lang: "en" });
for (let i = 0; i < 6; i++) {
  store.segment(i, sound(3), i * 3, false, i * 3 + 3);
  store.tick(i * 3 + 3);
}
while (store.jobs.get(meeting.id)?.size) await settle();
console.log("transcribed");
setInterval(() => {}, 1000);
