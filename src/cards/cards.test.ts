import assert from "node:assert/strict";
import test from "node:test";
import { plain } from "./card-text.ts";
import { leaveSide } from "./leave-side.ts";
import { parseCard, parseCards } from "./parse-cards.ts";

const MEETING = "0A1B2C3D-0000-4000-8000-00000000000F";
const label = { en: "Yes", ar: "نعم" };
const title = { t: "title", text: "Budget" };
const style = { tone: "info", icon: "task" };
const aCard = (fields: object = {}) => ({ id: "c1", type: "task", style, blocks: [title], ...fields });
const drawn = (fields: object = {}) => {
  const { card } = parseCard(aCard(fields));
  assert.ok(card, "the card is drawn");
  return card;
};

test("a whole card comes through as it is, its texts in one line", () => {
  const actions = [
    { id: "ok", do: "answer", role: "primary", label },
    { id: "no", do: "answer", role: "secondary", label },
    { id: "up", do: "answer", role: "secondary", icon: "thumb_up", toggle: true },
    { id: "later", do: "snooze", seconds: 600, role: "secondary", icon: "clock" },
  ];
  const blocks = [
    { t: "title", text: { en: "Who\n pays?" } },
    { t: "rows", rows: [{ k: "Owner", v: "Finance" }, { k: "Due" }] },
    { t: "list", items: ["one", " ", "two"], ordered: true },
    { t: "quote", text: "We pay", muted: true, speaker: "Sara", at: "3:07" },
    {
      t: "choices",
      id: "pick",
      options: [
        { id: "a", label: "A" },
        { id: "a", label: "B" },
        { id: "b", label },
      ],
    },
    { t: "source", meetingId: MEETING, title: "", date: "2026-13-01" },
  ];
  const done = { en: "Done" };
  const swipe = { positive: { action: "ok", done }, negative: { action: "no", done } };
  const answers = [
    { action: "up" },
    { action: "up" },
    { action: "pick", option: "c" },
    { action: "pick", option: "b" },
    { action: "later" },
  ];
  const card = drawn({ actions, blocks, swipe, answers, tag: "Task", to: "Omar", at: "12:75" });
  const both = { en: "Done", ar: "Done" };
  assert.deepEqual(card, {
    v: 1,
    id: "c1",
    type: "task",
    tag: { ar: "", en: "" },
    style: { ...style, emphasis: "normal" },
    at: "",
    state: "live",
    collapsed: false,
    blocks: [
      { t: "title", text: { en: "Who pays?", ar: "Who pays?" } },
      { t: "rows", rows: [{ k: "Owner", v: "Finance" }] },
      { t: "list", items: ["one", "two"], ordered: true },
      { t: "quote", text: "We pay", muted: true, speaker: "Sara", at: "3:07" },
      {
        t: "choices",
        id: "pick",
        options: [
          { id: "a", label: "A" },
          { id: "b", label },
        ],
      },
      { t: "source", meetingId: MEETING.toLowerCase(), title: "", date: "2026-13-01" },
    ],
    actions,
    answers: [{ action: "up" }, { action: "pick", option: "b" }],
    to: "Omar",
    swipe: { positive: { action: "ok", done: both }, negative: { action: "no", done: both } },
  });
  assert.equal(plain(card, "en"), "Who pays?\nOwner: Finance\n1. one\n2. two\nWe pay");

  for (const [action, side] of [
    ["ok", "t"],
    ["no", "l"],
    ["up", null],
    ["later", "l"],
    ["pick", "t"],
    ["expand", null],
  ] as const)
    assert.equal(leaveSide(card, action), side, action);
  assert.equal(leaveSide(card, "no", true), null);
  for (const none of [null, undefined, {}])
    assert.deepEqual([plain(none), leaveSide(none, "ok")], ["", null]);
});

test("a fault costs the smallest part, and is noted once for each card", () => {
  const unknown = { t: "chart" };
  for (const [what, entry, isDrawn, reason] of [
    ["not a card", "text", false, "decode"],
    ["version 0", aCard({ v: 0 }), false, "decode"],
    ["version as text", aCard({ v: "1" }), false, "decode"],
    ["type other", aCard({ type: "other" }), false, "decode"],
    ["long id", aCard({ id: "a".repeat(65) }), false, "decode"],
    ["no blocks", aCard({ blocks: null }), false, "decode"],
    ["nothing to draw", aCard({ blocks: [unknown] }), false, "empty"],
    ["nothing to draw yet", aCard({ v: 2, blocks: [unknown] }), false, "version"],
    ["a later version", aCard({ v: 2 }), true, "version"],
    ["a later version in part", aCard({ v: 2, blocks: [title, unknown] }), true, "block"],
    ["no style", aCard({ style: null }), true, "style"],
    ["unknown emphasis", aCard({ style: { ...style, emphasis: "loud" } }), true, "style"],
    ["a bad button", aCard({ actions: [{ id: "x", do: "answer", label: "plain" }] }), true, "action"],
    ["a whole card", aCard(), true, undefined],
  ] as const) {
    const { cards, notes } = parseCards([entry]);
    assert.deepEqual([cards.length === 1, notes[0]?.reason], [isDrawn, reason], what);
  }
});

test("only buttons that work are offered", () => {
  const choices = {
    t: "choices",
    id: "pick",
    options: [
      { id: "a", label },
      { id: "b", label },
    ],
  };
  for (const action of [
    { id: "expand", do: "answer", label },
    { id: "pick", do: "answer", label },
    { id: "x", do: "answer", label, options: [{ id: "a", label: "plain" }] },
    { id: "x", do: "snooze", seconds: 59, label },
    { id: "x", do: "snooze", seconds: 90.5, label },
    { id: "x", do: "open_meeting", meetingId: "../1", label },
    { id: "x", do: "run", label },
    { id: "x", do: "copy" },
  ])
    assert.deepEqual(drawn({ blocks: [choices], actions: [action] }).actions, [], JSON.stringify(action));
});

test("a swipe needs two plain answers that differ", () => {
  const side = (action: string) => ({ action, done: label });
  const actions = [
    { id: "a", do: "answer", label },
    { id: "t", do: "answer", label, toggle: true },
    { id: "o", do: "answer", label, options: [{ id: "x", label }] },
    { id: "d", do: "dismiss", label },
  ];
  for (const other of ["a", "t", "o", "d", "gone"])
    assert.equal(
      drawn({ actions, swipe: { positive: side("a"), negative: side(other) } }).swipe,
      undefined,
      other,
    );
});

test("lists are read up to their limits, and an id is drawn once", () => {
  const rows = [...Array(6).fill({ k: "only a name" }), { k: "Owner", v: "Sara" }];
  assert.equal(parseCard(aCard({ blocks: [{ t: "rows", rows }] })).card, null);
  assert.equal(
    (drawn({ blocks: [{ t: "title", text: "x".repeat(300) }] }).blocks[0] as typeof title).text.length,
    240,
  );
  const many = Array.from({ length: 250 }, (_, i) => aCard({ id: `c${i % 220}` }));
  assert.equal(parseCards(many).cards.length, 200);
  assert.equal(parseCards([aCard(), aCard({ type: "idea" })]).cards[0]?.type, "task");
  assert.deepEqual(parseCards({}), { cards: [], notes: [] });
});
