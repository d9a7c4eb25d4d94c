import assert from "node:assert/strict";
import { test } from "node:test";
import type { TopicGraph } from "../../record/index.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";
import { minutes } from "../testing/remembering-store.ts";
import { applyWeave, parseWeave, sameName, weavePrompt } from "./weave.ts";

const meeting = (id = "a", fields = {}) =>
  aMeeting({
    id,
    summary: minutes({
      tags: ["old"],
      topicsDiscussed: ["Fees", "Start"],
      decisions: ["One", "Two", "Three"],
      actionItems: [{ task: "Call", owner: "Abdulrahman" }, { task: "Write" }],
      attendees: ["Abdul Rahman", " عبدالرحمٰن", "Sara"],
      ...fields,
    }),
  });

test("an answer becomes a graph whose every topic is in the answer's own list", () => {
  const answer = {
    topics: [
      { name: "Card  Payments ", related: ["hiring", "card payments", "unknown"] },
      { name: "hiring", related: ["card payments", "support"] },
      "support",
      "r&d",
      "x",
      "y".repeat(41),
    ],
    meetings: {
      a: {
        topics: ["Card Payments ", "card payments", "r&d", "elsewhere"],
        discussed: [["hiring", "support", "card payments"], "hiring"],
        decisions: [["support"], [], null, ["hiring"], []],
        actions: [["constructor"]],
      },
      b: { topics: ["elsewhere"] },
      never: { topics: ["hiring"] },
    },
  };
  const { graphs } = parseWeave(`Here it is: ${JSON.stringify(answer)}. Done.`, [
    meeting("a"),
    meeting("b"),
    meeting("c"),
  ]);
  assert.deepEqual(
    [...graphs],
    [
      [
        "a",
        {
          topics: ["card payments", "hiring", "support"],
          discussed: [["hiring", "support"], []],
          decisions: [["support"], [], []],
          actions: [[], []],
          related: [
            ["card payments", "hiring"],
            ["hiring", "support"],
          ],
        },
      ],
    ],
  );
  for (const broken of [
    "",
    "no",
    '{"topics":7,"people":{},"meetings":[]}',
    '{"people":[null,{"name":"A","aliases":7}]}',
  ])
    assert.deepEqual(parseWeave(broken, [meeting()]), { graphs: new Map(), people: new Map() }, broken);
});

test("two written forms are one name; a first name and a full name are not", () => {
  const cases: [string, string, boolean][] = [
    ["Abdul-Rahman", "abdul rahman", true],
    ["José", "Jose", true],
    ["أحمد", "احـمَد", true],
    ["سارة", "ساره", true],
    ["منى", "مني", true],
    ["Sara", "Sara Haddad", false],
    ["-", "!", false],
  ];
  for (const [a, b, expected] of cases) assert.equal(sameName(a, b), expected, `${a} ${b}`);
});

test("a stored graph replaces the tags, keeps the first ones, and writes each person one way", () => {
  const given = {
    people: [
      { name: "عبدالرحمن", aliases: ["عبدالرحمٰن", "Sara"] },
      { name: "Abdul Rahman", aliases: ["Abdulrahman", "Abdul"] },
    ],
  };
  const { people } = parseWeave(JSON.stringify(given), []);
  const graph = (...topics: string[]): TopicGraph => ({
    topics,
    discussed: [],
    decisions: [],
    actions: [],
    related: [],
  });
  const record = meeting("a", { attendees: ["Abdul Rahman", "Abdulrahman", " عبدالرحمٰن", "Sara"] });
  assert.equal(applyWeave(record, graph("fees"), people), true);
  assert.equal(applyWeave(record, graph("hiring")), true);
  const { tags, tagsBefore, attendees, actionItems } = record.summary!;
  assert.deepEqual([tags, tagsBefore], [["hiring"], ["old"]]);
  assert.deepEqual(attendees, ["Abdul Rahman", "عبدالرحمن", "Sara"]);
  assert.deepEqual(actionItems, [{ task: "Call", owner: "Abdul Rahman" }, { task: "Write" }]);

  assert.equal(applyWeave(record, undefined), false);
  assert.equal(applyWeave({ summary: null }, graph("fees")), false);
  assert.throws(() => applyWeave(record, {} as TopicGraph));
  assert.deepEqual(record.summary!.tags, ["hiring"]);
});

test("the request carries digests only, and the owner's topics as data", () => {
  const long = meeting("a", { summary: "s\n".repeat(300), tags: ["t"] });
  const { system, prompt } = weavePrompt([long], ['say "hi"', "k".repeat(60)]);
  const [sent] = JSON.parse(prompt.slice("MEETINGS:\n".length));
  assert.deepEqual(
    Object.keys(sent).join(" "),
    "id title topic summary discussed decisions actions attendees oldTags",
  );
  assert.deepEqual([sent.summary.length, sent.actions], [400, ["Call", "Write"]]);
  assert.ok(system.includes(`"say \\"hi\\"", "${"k".repeat(50)}"`));
  assert.doesNotMatch(weavePrompt([long]).system, /already uses/);
});
