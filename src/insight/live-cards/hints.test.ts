import assert from "node:assert/strict";
import { test } from "node:test";
import { anEarlierMeeting } from "../testing/an-earlier-meeting.ts";
import { hints } from "./hints.ts";
import { liveLines } from "./live-lines.ts";
import { recordsOf } from "./memory-records.ts";

const records = recordsOf([
  anEarlierMeeting({ ref: "m1", decisions: ["Open 40 branches"], open: [{ task: "Paint" }] }),
  anEarlierMeeting({ ref: "m2", id: "a", decisions: ["Open 30 branches"] }),
]);

test("hints point at numbers, untaken tasks and a commitment over open records, in this order", async () => {
  const left = "Someone has to sign the contract";
  const said = liveLines(
    [
      "We open 60 branches",
      "We open fifty branches",
      "Branches need chairs",
      ...[left, "Yes", "I'll do it"],
      ...[`${left} with the bank`, "Yes", "Right", "Next point", "I'll do it"],
      "We agreed on the contract",
    ].map((text, i) => ({ t: i * 10, text })),
  );
  const task = "[01:00] a consequential task; nobody has taken it yet";
  const found = [
    "[00:10] says 50; record m1.d0 says 40",
    task,
    "[01:50] the room moves to commit; open records: m1.t0",
  ];
  assert.deepEqual(await hints(said, 0, records, 4), found);
  assert.deepEqual(await hints(said, 0, records, 2), found.slice(0, 2));
  assert.deepEqual(await hints(said, 0, [], 4), [task], "no earlier meetings");
  assert.deepEqual(await hints(said, 110, records, 4), [], "nothing new");
});
