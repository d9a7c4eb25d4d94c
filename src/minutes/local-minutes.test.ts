import assert from "node:assert/strict";
import { test } from "node:test";
import { contextsIn } from "../context/index.ts";
import { unsortedContext } from "../record/index.ts";
import { aMeeting } from "../record/testing/a-meeting.ts";
import { localMinutes, summaryOf } from "./local-minutes.ts";
import { toMarkdown } from "./minutes-markdown.ts";

const contexts = contextsIn({
  orgs: { orrin: { name: "Orrin Ltd" }, acme: { name: "Acme" } },
  projects: [
    { id: "kite", name: "Kite", org: "orrin", keywords: ["launch", ""] },
    { id: "secret", org: "acme", keywords: ["merger"] },
  ],
});

test("the model gets the transcript, the attendees and the known topics of a meeting", async () => {
  const calls: string[][] = [];
  const ask = async (...call: [string, string]) => {
    calls.push(call);
    return 'Here: {"title": "Launch"} Done.';
  };
  const calendarEvent = {
    title: 'The "big" day',
    attendees: [{ name: " Sara " }, { name: "omar@orrin.example" }, { name: "Sara" }, { email: "x@y.z" }],
  };
  const meeting = aMeeting({ elapsed: 247, context: { ...unsortedContext(), org: "orrin", calendarEvent } });
  const deps = { ask, contexts, text: "[00:01] صباح الخير", known: ["hiring"] };
  const { summary } = await localMinutes(meeting, deps);
  assert.equal(summary.title, "Launch");
  const [system, prompt] = calls[0]!;
  assert.equal(
    prompt,
    `Meeting date: Tuesday, November 3, 2026. Duration: 4 min 7 s (the whole recording is only this long).
Context hints (data, may help spell names):
Organisation: Orrin Ltd.
Calendar event title: "The \\"big\\" day".
Invited people (display names): Sara.
Known projects (glossary): Kite / launch.

TRANSCRIPT:
[00:01] صباح الخير`,
  );
  assert.match(system!, /every field in Arabic.*"hiring"/s);

  meeting.context!.org = "acme";
  await localMinutes(meeting, deps);
  assert.doesNotMatch(calls[1]![1]!, /hints|Acme|merger|Sara/);
  const refused: [answer: string, why: string][] = [
    ["no", "model did not return JSON"],
    ["{}", "model did not return minutes"],
    ['{"error":{"message":"overloaded"}}', "model did not return minutes"],
    ['{"title":" ","topic":"N/A","actionItems":[{"task":null}]}', "model did not return minutes"],
  ];
  for (const [answer, message] of refused)
    await assert.rejects(localMinutes(meeting, { ...deps, ask: async () => answer }), { message }, answer);
});

test("a very long transcript is condensed in parts of whole lines", async () => {
  const prompts: string[] = [];
  const ask = async (_system: string, prompt: string) => {
    prompts.push(prompt);
    return `{"title": "${prompts.length}"}`;
  };
  const lines = Array.from({ length: 900 }, () => "x".repeat(99));
  const whole = `${lines.join("\n")}\n`;
  const run = (text: string) => localMinutes(aMeeting(), { ask, contexts, text });
  assert.equal((await run(whole)).text, whole);
  assert.equal(prompts.length, 1);
  const { text, summary } = await run(`${whole}y`);
  assert.equal(text, '(condensed notes from the full transcript)\n{"title": "2"}\n\n{"title": "3"}');
  assert.equal(summary.title, "4");
  const parts = prompts.slice(1, 3).map((prompt) => prompt.split(/^Part \d of 2:\n/)[1]);
  assert.deepEqual([parts[0]!.length, parts.join("")], [50_000, `${whole}y\n`]);
});

test("what says that there is nothing leaves its field empty", () => {
  const owners = ["Not assigned yet", "Somebody", "لم يُحدَّد بعد", "غير معيَّن", "Somebody Else Ltd"];
  const none = ["No decisions were made in this meeting.", "لم تُتخذ أي قرارات.", "No decisions before May"];
  const { actionItems, decisions } = summaryOf(
    { actionItems: owners.map((owner) => ({ task: "Pay", owner })), decisions: none },
    0,
  );
  assert.deepEqual(
    actionItems.map(({ owner }) => owner),
    [null, null, null, null, "Somebody Else Ltd"],
  );
  assert.deepEqual(decisions, ["No decisions before May"]);
});

test("an answer in the wrong types still gives readable minutes", () => {
  const summary = summaryOf(
    {
      topic: "N/A",
      summary: { text: " All well " },
      attendees: [{ name: "Sara", role: "Lead" }, 7, null, " "],
      topics: "none",
      topicsDiscussed: ["Budget"],
      tags: ["Budget, #Hiring", "budget", "meeting notes", "x".repeat(40), "أ،ب", "c/d"],
      decisions: ["None", "لا يوجد"],
      actionItems: [
        "Call Omar",
        { task: { title: "Pay" }, owner: ["Sara", "Lina"], due: 5, extra: 1 },
        { task: "Send", owner: "null", due: "None", priority: "null" },
        { task: "Print", owner: "Not specified", due: "YYYY-MM-DD" },
        { task: "أرسل", owner: "غير محدد" },
        null,
      ],
    },
    0,
  );
  assert.deepEqual(summary, {
    title: "",
    topic: "",
    summary: "All well",
    attendees: ["Sara", "7"],
    topicsDiscussed: ["Budget"],
    tags: ["budget", "hiring", "أ", "ب", "c"],
    decisions: [],
    actionItems: [
      { task: "Call Omar" },
      { task: "Pay", owner: "Sara, Lina", due: "5", extra: 1 },
      { task: "Send", owner: null, due: null },
      { task: "Print", owner: null, due: null },
      { task: "أرسل", owner: null, due: null },
    ],
    risks: [],
  });
  const { decisions, actionItems, risks } = summaryOf(
    { decisions: "- Open in May\n- Hire 30", actionItems: "Call Omar", risks: "None." },
    0,
  );
  assert.deepEqual(
    [decisions, actionItems, risks],
    [["Open in May", "Hire 30"], [{ task: "Call Omar" }], []],
  );
  assert.match(toMarkdown(aMeeting({ summary })), /\n- \[ \] Pay — Sara, Lina \(due 5\)\n- \[ \] Send\n/);
});
