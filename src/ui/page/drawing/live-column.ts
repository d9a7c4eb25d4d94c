import type { FeedItem } from "../../state/live.ts";
import type { UiState } from "../../state/ui-state.ts";
import type { LiveOptimism } from "../../state/window-ui.ts";

/*
 * The rules that keep the live column still and quick, as functions of their arguments alone:
 * - a click shows at once and stays until the server says the same, or for 15 s
 * - a card marked as asked keeps its height for a moment, so that nothing moves under the pointer
 * - nothing is redrawn while a pointer is down: the click would land on a replaced button
 * - away from the top, new cards never move the one being read; a pill counts them
 */

export const HOLD_MS = 1200;
export const AWAY_PX = 24;
/** A pointer that is down for longer was let go outside the window. */
const PRESS_MAX_MS = 4000;
const EXPIRE_MS = 15_000;

export const create = (): LiveOptimism => ({ liked: {}, asked: {}, hold: {} });

export function like(clicks: LiveOptimism, id: string, now: number): void {
  clicks.liked[id] = now;
}

export function unlike(clicks: LiveOptimism, id: string): void {
  delete clicks.liked[id];
}

export function ask(clicks: LiveOptimism, id: string, asked: boolean, now: number): void {
  clicks.askedAt = { ...clicks.askedAt, [id]: now };
  clicks.asked[id] = asked;
  if (asked) clicks.hold[id] = now + HOLD_MS;
  else delete clicks.hold[id];
}

export const holding = (clicks: LiveOptimism, id: string, now: number): boolean =>
  (clicks.hold[id] ?? 0) > now;

/** Drops what the state now says itself, and what was never confirmed. */
export function settle(clicks: LiveOptimism, state: UiState | null, now: number): void {
  if (!pending(clicks)) return;
  const items = new Map(itemsOf(state).flatMap((item) => (item.id ? [[item.id, item] as const] : [])));
  const isOld = (at: number | undefined) => at !== undefined && now - at >= EXPIRE_MS;
  for (const [id, at] of Object.entries(clicks.liked)) {
    const verdict = items.get(id)?.feedback?.verdict;
    if (verdict === "up" || verdict === "down" || isOld(at)) delete clicks.liked[id];
  }
  for (const [id, asked] of Object.entries(clicks.asked)) {
    const item = items.get(id);
    if (!(item && Boolean(item.asked) === asked) && !isOld(clicks.askedAt?.[id])) continue;
    delete clicks.asked[id];
    delete clicks.askedAt?.[id];
  }
  for (const [id, end] of Object.entries(clicks.hold)) if (end <= now) delete clicks.hold[id];
}

export const pending = (clicks: LiveOptimism): boolean =>
  [clicks.liked, clicks.asked, clicks.hold].some((entries) => Object.keys(entries).length > 0);

/** The state as the page draws it; the pushed one is never changed. */
export function view(state: UiState, clicks: LiveOptimism, now: number): UiState {
  const { live } = state;
  if (!live || !pending(clicks)) return state;
  const clicked = (item: FeedItem): FeedItem => {
    const { id } = item;
    if (!id) return item;
    const change: Partial<FeedItem> = {};
    if (Object.hasOwn(clicks.liked, id) && item.feedback?.verdict !== "up")
      change.feedback = { ...item.feedback, verdict: "up" };
    if (Object.hasOwn(clicks.asked, id) && clicks.asked[id] !== Boolean(item.asked))
      change.asked = clicks.asked[id]!;
    if (item.collapsed === true && holding(clicks, id, now)) change.collapsed = false;
    return Object.keys(change).length > 0 ? { ...item, ...change } : item;
  };
  const stream = live.stream?.map(clicked) ?? null;
  return { ...state, live: { ...live, stream, feed: live.feed.map(clicked) } };
}

/** The folds that the page applies now: a card that is still held stays open. */
export function foldView(
  folds: Record<string, boolean>,
  clicks: LiveOptimism,
  now: number,
): Record<string, boolean> {
  const held = Object.keys(clicks.hold).filter((id) => holding(clicks, id, now));
  return held.length === 0 ? folds : { ...folds, ...Object.fromEntries(held.map((id) => [id, false])) };
}

/** Milliseconds until the next held card may fold. */
export function nextHoldIn(clicks: LiveOptimism, now: number): number | null {
  const ends = Object.values(clicks.hold).filter((end) => end > now);
  return ends.length === 0 ? null : Math.min(...ends) - now;
}

export function mayRebuild(press: { down: boolean; at: number }, dragging: boolean, now: number): boolean {
  if (dragging) return false;
  return !press.down || now - press.at > PRESS_MAX_MS;
}

/** A card of the column, in window pixels. */
type CardRow = { id: string; top: number; bottom: number };
export type Anchor = { id: string; top: number };

/** The first card in view. */
export function anchorOf(rows: readonly CardRow[], viewTop: number): Anchor | null {
  const first = rows.find(({ bottom }) => bottom > viewTop + 1);
  return first ? { id: first.id, top: first.top } : null;
}

export const keepsStill = (scrollTop: number, pressing: boolean): boolean => pressing || scrollTop > AWAY_PX;

/** By how much to scroll so that the card is back where it was. */
export const correction = (anchor: Anchor | null, nowTop: number | undefined): number =>
  anchor && nowTop !== undefined ? Math.round(nowTop - anchor.top) : 0;

/** When a card was first heard, as ISO text. */
export type FirstHeard = (id: string) => string | undefined;

function newestAt(ids: readonly string[], heard: FirstHeard): string | null {
  return ids.reduce<string | null>((newest, id) => {
    const at = heard(id);
    return at && (newest === null || at > newest) ? at : newest;
  }, null);
}

/** How many cards above the anchor are news: not those that an undo or another lens brought back. */
export function arrivedNewer(
  before: readonly string[],
  now: readonly string[],
  anchorId: string,
  heard: FirstHeard,
): number {
  const newest = newestAt(before, heard);
  const known = new Set(before);
  const end = now.indexOf(anchorId);
  return now.slice(0, end < 0 ? now.length : end).filter((id) => {
    const at = heard(id);
    return !known.has(id) && !(at && newest !== null && at <= newest);
  }).length;
}

/** The feed comes last, as it holds the newer form of an item that is in both lists. */
const itemsOf = (state: UiState | null): FeedItem[] => [
  ...(state?.live?.stream ?? []),
  ...(state?.live?.feed ?? []),
];
