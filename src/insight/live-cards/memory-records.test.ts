import assert from "node:assert/strict";
import { test } from "node:test";
import type { EarlierMeeting } from "../../record/index.ts";
import { type MemoryRecord, memoryBlock, recordsOf, retrieve } from "./memory-records.ts";

const earlier: EarlierMeeting[] = [
  {
    ref: "m1",
    id: "b",
    title: "Rollout",
    date: "2026-11-02",
    summary: "",
    decisions: ["Open 40\n branches in spring", " ", "Riverside opens first"],
    open: [{ task: "Sign the lease contract", owner: "Sara" }, { task: "Paint" }],
  },
  {
    ref: "m2",
    id: "a",
    title: "",
    date: "",
    summary: "",
    decisions: ["Open 30 branches in autumn"],
    open: [],
  },
];
const records = recordsOf(earlier);
const ids = (list: readonly MemoryRecord[]) => list.map(({ id }) => id).join(" ");

test("records keep their place in the list that the prompt was given", () => {
  assert.equal(ids(records), "m1.d0 m1.d2 m1.t0 m1.t1 m2.d0");
  assert.equal(
    memoryBlock(records),
    [
      "[m2.d0] decision: Open 30 branches in autumn — ",
      "[m1.d0] decision: Open 40 branches in spring — Rollout, 2026-11-02",
      "[m1.d2] decision: Riverside opens first — Rollout, 2026-11-02",
      "[m1.t0] task (Sara): Sign the lease contract — Rollout, 2026-11-02",
      "[m1.t1] task: Paint — Rollout, 2026-11-02",
    ].join("\n"),
  );
});

test("a text finds the records it is about: conflicts first, then more common words, then the newer", () => {
  const cases: [string, string][] = [
    ["we paint on Monday", "m1.t1"],
    ["the lease", ""],
    ["so 50 branches open", "m1.d0 m2.d0"],
    ["30 branches open in spring", "m1.d0 m2.d0"],
    ["the Riverside branches open first", "m1.d2 m1.d0 m2.d0"],
  ];
  for (const [text, found] of cases) assert.equal(ids(retrieve(records, [text])), found, text);
  const long = { ...records[0]!, text: `Open 40 branches ${"x".repeat(290)}` };
  assert.equal(
    ids(retrieve([long, records[4]!, records[1]!], ["Open 40 branches first"], { budgetChars: 310 })),
    "m2.d0",
    "the first record over the budget ends the list",
  );
});
