import assert from "node:assert/strict";
import { test } from "node:test";
import { blankCard, type EarlierMeeting, type FollowupCard } from "../../record/index.ts";
import { earlierData, followupPrompt, judgePrompt, tail } from "./followup-prompts.ts";

const meeting = { date: "Tuesday, November 3, 2026", elapsed: 1890 };
const known = (n: number, fields: Partial<EarlierMeeting> = {}): EarlierMeeting => ({
  ref: `m${n}`,
  id: `id${n}`,
  title: `Title ${n}`,
  date: "2026-10-01",
  summary: "",
  decisions: [],
  open: [],
  ...fields,
});

/** What stands after a label of the prompt. */
const dataOf = (prompt: string, label: string) => {
  const line = prompt.split("\n").find((one) => one.startsWith(`${label} (data): `));
  return line && JSON.parse(line.slice(line.indexOf(": ") + 2));
};

test("a long transcript is sent from the start of a line on, and the prompt says so", () => {
  const line = `[00:01] ${"x".repeat(91)}\n`;
  const whole = line.repeat(300);
  assert.deepEqual(tail(whole), { text: whole, cutOff: false });
  assert.deepEqual(tail(`a${whole}`), { text: line.repeat(299), cutOff: true });
  assert.equal(tail("y".repeat(30_001)).text.length, 30_000);
  assert.match(followupPrompt(meeting, whole, "en").prompt, /\n\nTRANSCRIPT:\n\[/);
  assert.match(
    followupPrompt(meeting, `a${whole}`, "en").prompt,
    /\n\nTRANSCRIPT \(latest part; the earlier part is reflected in the previous card\):\n\[/,
  );
  assert.match(judgePrompt(blankCard(), `a${whole}`).prompt, /\nTRANSCRIPT \(latest part\):\n/);
});

test("earlier meetings are digests of limited length", () => {
  const [first, ...others] = earlierData([
    known(1, {
      planned: true,
      summary: "s".repeat(400),
      decisions: Array.from({ length: 9 }, () => "d".repeat(200)),
      open: [{ task: "Call", owner: "" }],
    }),
    ...Array.from({ length: 13 }, (_, i) => known(i + 2)),
  ]);
  assert.deepEqual(first, {
    ref: "m1",
    planned_follow_up: true,
    title: "Title 1",
    date: "2026-10-01",
    summary: "s".repeat(300),
    decisions: Array.from({ length: 6 }, () => "d".repeat(140)),
    open: [{ task: "Call", owner: null }],
  });
  assert.equal(others.length, 11);
  assert.equal("summary" in others[0]!, false);
});

test("the last card is sent along, without items whose earlier meeting is gone", () => {
  const ref = (n: number) => ({ id: `id${n}`, title: "", date: "" });
  const prev: FollowupCard = {
    ...blankCard(),
    ask: [
      { q: "Who pays?", why: "nobody", at: "00:03", score: 0.8 },
      { q: "Gone?", ref: ref(7) },
    ],
    link: [{ item: "Gone, too", ref: ref(8) }],
    held: [{ kind: "ask", item: { q: "Still 40?", at: "", ref: ref(2) } }],
  };
  const { prompt } = followupPrompt(meeting, "[00:03] Hi", "en", { prev, earlier: [known(1), known(2)] });
  assert.match(prompt, /^Meeting date: Tuesday, November 3, 2026\. Running for 32 min\.\n/);
  assert.deepEqual(dataOf(prompt, "Previous card"), {
    ask: [
      { q: "Who pays?", at: "00:03" },
      { q: "Still 40?", at: "", ref: "m2" },
    ],
  });
  const lines = ["a", "b", "Who pays?", "Hm", "c"].map((text, t) => ({ t: t + 1.5, text }));
  const told = followupPrompt(meeting, "", "en", { prev: { ...prev, held: [] }, lines });
  assert.deepEqual(
    dataOf(told.prompt, "Where the previous card's items arose; say anew what is still open"),
    {
      ask: [{ said: "b Who pays? Hm", at: "00:03" }],
    },
  );
  assert.equal(
    dataOf(
      followupPrompt(meeting, "", "en", { prev: { ...prev, ask: [], held: [] } }).prompt,
      "Previous card",
    ),
    undefined,
  );
});

test("tasks that the minutes have already are named, so that the model doesn't repeat them", () => {
  const captured = [{ task: "Call the bank", owner: "Sara" }, { task: "Write" }];
  const closing = followupPrompt(meeting, "", "ar", { final: true, captured });
  assert.match(closing.prompt, /It lasted 32 min\./);
  assert.deepEqual(dataOf(closing.prompt, "Action items already in the minutes"), ["Call the bank", "Write"]);
  const without = followupPrompt(meeting, "", "ar", { final: true });
  assert.ok(closing.system.startsWith(without.system) && closing.system.length > without.system.length);
});

test("the reviewer sees each candidate with its evidence, and the earlier meetings once one is named", () => {
  const ref = (n: number) => ({ id: `id${n}`, title: "", date: "" });
  const candidates: FollowupCard = {
    ...blankCard(),
    ask: [{ id: "a1", q: "Who pays?", why: "", at: "00:03" }],
    check: [
      { id: "c1", claim: "50 branches", note: "40 were decided", basis: "record", at: "", ref: ref(2) },
    ],
    link: [{ id: "k1", item: "The bank", at: "", ref: ref(9) }],
  };
  const { prompt } = judgePrompt(candidates, "", { earlier: [known(1), known(2)] });
  assert.deepEqual(dataOf(prompt, "Candidates"), [
    { id: "a1", kind: "ask", text: "Who pays?", at: "00:03" },
    { id: "c1", kind: "check", text: "50 branches", note: "40 were decided", basis: "record", ref: "m2" },
    { id: "k1", kind: "link", text: "The bank", ref: "" },
  ]);
  // What one of them decided another may have changed since.
  const earlier: { ref: string }[] = dataOf(prompt, "Earlier meetings, newest first");
  assert.deepEqual(
    earlier.map((one) => one.ref),
    ["m1", "m2"],
  );
  const alone = judgePrompt({ ...candidates, check: [] }, "", { earlier: [known(1)] });
  assert.doesNotMatch(alone.prompt, /Earlier meetings/);
});
