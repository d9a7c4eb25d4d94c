import assert from "node:assert/strict";
import test from "node:test";
import { controlsOf, wordsOf } from "../testing/controls.ts";
import { depthOf, feedItemHtml, folded, relParts, streamOf, tallyText, viewAsHtml } from "./follow-ups.ts";

const item = { id: "f1", kind: "ask", text: "Who pays?", at: "3:07" };
const html = (change = {}, ui = {}) => feedItemHtml({ ...item, ...change }, "m1", ui, 0, false);
const presses = (change = {}, ui = {}) =>
  controlsOf(html(change, ui)).map(({ action, payload }) => [action, payload]);

test("the newest follow-up comes first, and a server without a stream keeps its own order", () => {
  const stream = [
    { id: "c" },
    { id: "b", firstAt: "2026-01-02" },
    { id: "a", firstAt: "2026-01-02" },
    { id: "d", firstAt: "2026-01-03" },
    { firstAt: "2026-01-09" },
  ];
  assert.deepEqual(
    streamOf({ stream, feed: [] }).map(({ id }) => id),
    ["d", "a", "b", "c"],
  );
  const feed = [{ text: "2" }, { text: "1" }];
  assert.deepEqual(streamOf({ stream: [{ firstAt: "x" }], feed }), feed);
  assert.deepEqual([4, 5, 7, 8, 10, 11, 14, 15].map(depthOf), [0, 1, 1, 2, 2, 3, 3, 4]);
});

test("a follow-up's label names the point of view, but not where it matters to everyone", () => {
  assert.deepEqual(relParts({ tag: "for_you", lens: "finance" }, "en"), ["For you", "Finance"]);
  assert.deepEqual(relParts({ tag: "everyone", lens: "finance" }, "ar"), ["مهم للجميع"]);
  assert.deepEqual(relParts({ tag: "angle", lens: "other" }, "en"), ["Another angle"]);
  assert.deepEqual(relParts({ tag: "constructor" }, "en"), []);
  assert.equal(
    tallyText([{ asked: true, id: "a" }, { feedback: { verdict: "up" }, id: "b" }, { id: "c" }], {
      flagged: { c: true },
    }),
    "3 so far · 1 asked · 1 useful · 1 flagged",
  );
});

test("what the person does to a follow-up can be taken back", () => {
  const ref = { meetingId: "m1", itemId: "f1" };
  const up = ["feedback", { ...ref, verdict: "up", reason: null }];
  assert.deepEqual(presses(), [["asked", ref], up, ["flag:open", { itemId: "f1" }]]);
  const asked = presses({ asked: true, collapsed: false });
  assert.deepEqual(
    [asked[0], asked[3]],
    [
      ["asked", { ...ref, asked: false }],
      ["followup:expand", { ...ref, expanded: false }],
    ],
  );
  assert.deepEqual(presses({}, { reasonsFor: "f1" })[2], [
    "feedback",
    { ...ref, verdict: "down", reason: "wrong_facts" },
  ]);
  assert.deepEqual(presses({ collapsed: true, feedback: { verdict: "down" } }), [
    ["followup:expand", { ...ref, expanded: true }],
    ["feedback:undo", ref],
  ]);
});

test("a follow-up marked as not useful folds to the reason, here and on other devices", () => {
  const here = html({}, { flagged: { f1: "wrong_facts" } });
  const elsewhere = html({ collapsed: true, feedback: { verdict: "down", reason: "wrong_facts" } });
  for (const one of [here, elsewhere]) assert.match(wordsOf(one), /Who pays\?Not useful · wrong facts Undo/);
  for (const [change, ui, expected] of [
    [{ collapsed: true }, { fold: { f1: false }, flagged: { f1: true } }, false],
    [{ collapsed: false }, { flagged: { f1: true } }, true],
    [{ collapsed: "true" }, {}, false],
  ] as const)
    assert.equal(folded({ ...item, ...change } as never, ui), expected);
});

test("a follow-up names the person it is for, unless the name is a whole sentence", () => {
  assert.match(wordsOf(html({ to: " Omar " })), /For Omar/);
  assert.doesNotMatch(wordsOf(html({ to: "x".repeat(61) })), /For /);
});

test("the person's interests are offered as points of view", () => {
  const state = (interests: unknown) => ({ me: { user: { interests } } }) as never;
  const offered = (interests: unknown, viewAs?: string) =>
    controlsOf(viewAsHtml({ meetingId: "m1", viewAs: viewAs as never }, state(interests), {})).map(
      ({ words, payload, attributes }) => [words, payload.viewAs, attributes["aria-pressed"]],
    );
  assert.deepEqual(offered(["other"]), []);
  assert.deepEqual(offered(["design", "other"], "design"), [
    ["All", null, "false"],
    ["Design", "design", "true"],
    ["All lenses", "all", "false"],
  ]);
});
