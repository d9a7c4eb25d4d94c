import assert from "node:assert/strict";
import { test } from "node:test";
import type { FeedItem } from "../../state/live.ts";
import type { UiState } from "../../state/ui-state.ts";
import * as live from "./live-column.ts";

const stateOf = (...stream: FeedItem[]) => ({ live: { stream, feed: [] } }) as unknown as UiState;
const drawn = (state: UiState, clicks: ReturnType<typeof live.create>, now: number) =>
  live.view(state, clicks, now).live!.stream!;

test("a thumbs-up shows at once and stays until the server speaks, or for 15 s", () => {
  const silent = stateOf({ id: "a" });
  const liked = () => {
    const clicks = live.create();
    live.like(clicks, "a", 1000);
    return clicks;
  };
  const clicks = liked();
  live.settle(clicks, silent, 15_999);
  assert.equal(drawn(silent, clicks, 15_999)[0]!.feedback?.verdict, "up");
  assert.equal(silent.live!.stream![0]!.feedback, undefined, "what was pushed stays as it is");
  live.settle(clicks, silent, 16_000);
  assert.equal(live.view(silent, clicks, 16_000), silent);
  for (const verdict of ["up", "down"] as const) {
    const settled = liked();
    live.settle(settled, stateOf({ id: "a", feedback: { verdict } }), 1001);
    assert.equal(live.pending(settled), false, verdict);
  }
});

test("a card marked as asked stays open for a moment, also when the server folds it first", () => {
  const clicks = live.create();
  live.ask(clicks, "a", true, 1000);
  const [item] = drawn(stateOf({ id: "a", collapsed: true }), clicks, 2199);
  assert.deepEqual([item!.asked, item!.collapsed], [true, false]);
  assert.deepEqual(live.foldView({ a: true, b: true }, clicks, 2199), { a: false, b: true });
  assert.equal(live.nextHoldIn(clicks, 1900), 300);
  const confirmed = stateOf({ id: "a", collapsed: true, asked: true });
  live.settle(clicks, confirmed, 2200);
  assert.equal(live.view(confirmed, clicks, 2200), confirmed);

  live.ask(clicks, "a", false, 2300);
  assert.equal(live.nextHoldIn(clicks, 2300), null, "taken back, nothing is held");
  assert.equal(drawn(confirmed, clicks, 2300)[0]!.asked, false);
});

test("a pressed pointer holds the page, but not for ever", () => {
  for (const [down, dragging, now, may] of [
    [false, false, 0, true],
    [false, true, 0, false],
    [true, false, 4100, false],
    [true, false, 4101, true],
  ] as const)
    assert.equal(live.mayRebuild({ down, at: 100 }, dragging, now), may);
});

test("away from the top the card being read is the one that stays", () => {
  assert.deepEqual([live.keepsStill(24, false), live.keepsStill(25, false)], [false, true]);
  assert.equal(live.keepsStill(0, true), true);
  const rows = [
    { id: "gone", top: 0, bottom: 101 },
    { id: "read", top: 101, bottom: 300 },
  ];
  const anchor = live.anchorOf(rows, 100);
  assert.deepEqual(anchor, { id: "read", top: 101 });
  assert.equal(live.correction(anchor, 160.6), 60);
  assert.equal(live.correction(anchor, undefined), 0);
});

test("only cards heard after the newest one shown count as new", () => {
  const times: Record<string, string> = { a: "T10", b: "T12", same: "T12", new: "T13", old: "T09" };
  const heard = (id: string) => times[id];
  const count = (...now: string[]) => live.arrivedNewer(["b", "a", "back"], now, "a", heard);
  assert.equal(count("new", "b", "a", "later"), 1);
  assert.equal(count("same", "old", "back", "b", "a"), 0);
  assert.equal(count("without time", "a"), 1);
});
