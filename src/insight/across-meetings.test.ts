import assert from "node:assert/strict";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { aPiece } from "../record/testing/a-meeting.ts";
import { find } from "./find-meeting.ts";
import { filed, minutes, rememberingStore } from "./testing/remembering-store.ts";
import { retag } from "./topics/retag.ts";
import { weave, weaveOne } from "./topics/weave-meetings.ts";

test("a meeting is found by what it was about, or by when it was", (t) => {
  const { store, earlier } = rememberingStore(t);
  const at = (day: number, hour: number, minute = 0) => ({
    startedAt: new Date(2026, 9, day, hour, minute).getTime(),
  });
  const quiet = { summary: minutes() };
  earlier("budget", 0, { ...quiet, ...at(1, 11, 20), title: "ميزانية الربيع" });
  earlier("hiring", 0, { ...quiet, ...at(6, 9), title: "Hiring plans" });
  earlier("interviews", 0, { ...at(7, 9), title: "Call", summary: minutes({ topic: "Hiring" }) });
  earlier("said", 0, {
    ...at(8, 11, 40),
    title: "Call",
    segments: [aPiece({ lines: [{ t: 0, text: "The printers, and a budget" }] })],
    ...quiet,
  });
  earlier("ali", 0, { ...quiet, ...at(3, 11), title: "عقد علي" });
  earlier("on", 0, { ...quiet, ...at(3, 12), title: "العمل على الموقع" });
  earlier("empty", 0, { ...at(9, 9), title: "Hiring", summary: null, words: 12 });
  earlier("recording", 0, { ...at(10, 9), title: "Hiring", status: "recording" });
  const idsOf = (found: ReturnType<typeof find>) =>
    found && [found.best, ...found.alts].map(({ id }) => id).join(" ");

  const cases: [string, Parameters<typeof find>[2], string | null][] = [
    ["الميزانية", {}, "budget"],
    ["what did we say in the last meeting", {}, "said"],
    ["ماذا قلنا في الاجتماع الأخير", {}, "said"],
    ["What did we decide about the hired people?", {}, null],
    ["hiring", {}, "hiring interviews"],
    ["hiring", { recent: true }, "interviews hiring"],
    ["ماذا قلنا عن علي", {}, "ali"],
    ["printers", {}, null],
    ["constructor", {}, null],
    ["", { when: { weekday: 4, hour: 10 } }, "budget"],
    ["", { when: { weekday: 4 } }, "said budget"],
    ["", { when: { weekday: 0 } }, null],
  ];
  for (const [query, options, expected] of cases)
    assert.equal(idsOf(find(store, query, options)), expected, `${query} ${JSON.stringify(options)}`);
});

test("tags and topics are asked for by organisation, without meetings that may not go to the model", async (t) => {
  const answers: Record<string, unknown> = {};
  const batches: string[] = [];
  const { store, home, earlier, logged } = rememberingStore(t, async (_system, prompt) => {
    const sent = JSON.parse(prompt.split("MEETINGS:\n")[1]!) as { id: string }[];
    batches.push(sent.map(({ id }) => id).join(" "));
    if (sent.some(({ id }) => id === "broken")) throw new Error("fetch failed");
    if (sent.some(({ id }) => id === "gone"))
      await store.remove("gone", async (folder) => rmSync(folder, { recursive: true }));
    return { topics: ["fees", "hiring"], meetings: answers };
  });
  store.exportRoot = () => join(home, "export");
  store.setCloud("quorvan", false);
  const summary = () => minutes({ tags: ["old"], decisions: ["d"] });
  earlier("a", 1, { summary: summary() });
  earlier("unsorted", 2, { summary: summary(), context: null });
  const gone = earlier("gone", 3, { summary: summary() });
  store.exportMeeting(gone);
  earlier("kept-back", 4, { summary: summary(), context: filed("quorvan") });
  earlier("broken", 5, { summary: summary(), context: filed("personal") });
  store.exportMeeting(store.load("a"));
  for (const id of ["a", "gone", "kept-back"]) answers[id] = ["Fees ", "fees", "elsewhere"];

  const folder = gone.exportDir!;
  assert.deepEqual(await retag(store), { changed: 1, skipped: 3, failed: 1 });
  assert.deepEqual(batches, ["unsorted gone a", "broken"]);
  assert.equal(existsSync(folder), false, "a meeting deleted meanwhile stays deleted");
  assert.deepEqual([store.load("a").summary!.tags, store.load("a").summary!.tagsBefore], [["fees"], ["old"]]);
  assert.match(readFileSync(join(store.load("a").exportDir!, "Minutes.md"), "utf8"), /fees/);
  assert.ok(logged.some(({ ev }) => ev === "retag-failed"));

  for (const id of ["a", "unsorted"]) answers[id] = { topics: ["hiring"], decisions: [["fees"]] };
  assert.deepEqual(await weave(store), { changed: 2, skipped: 1, failed: 1 });
  assert.deepEqual(store.load("a").summary!.graph!.decisions, [["fees"]]);
  assert.deepEqual(store.load("a").summary!.tagsBefore, ["old"]);

  answers.b = { topics: ["fees"] };
  assert.equal(await weaveOne(store, earlier("b", 0)), true);
  assert.equal(await weaveOne(store, store.load("kept-back")), false);
});

test("a meeting deleted while a batch is written stays deleted", async (t) => {
  const ids = ["a", "b", "c"];
  const { store, home, earlier } = rememberingStore(t, async () => ({
    topics: ["fees"],
    meetings: Object.fromEntries(ids.map((id) => [id, ["fees"]])),
  }));
  store.exportRoot = () => join(home, "export");
  for (const [age, id] of ids.entries())
    store.exportMeeting(earlier(id, age + 1, { summary: minutes({ tags: ["old"] }) }));
  const exported: string[] = [];
  store.exportMeeting = ({ id }) => {
    exported.push(id);
    if (exported.length === 1)
      setImmediate(() => store.remove("a", async (folder) => rmSync(folder, { recursive: true })));
    for (const began = performance.now(); performance.now() - began < 6; );
  };
  const result = await retag(store);
  assert.deepEqual([result, exported], [{ changed: 2, skipped: 1, failed: 0 }, ["c", "b"]]);
});
