import type { CardVia } from "../../state/cards.ts";

/*
 * How a card answers to being dragged. Distances are CSS pixels, speeds pixels per second. Sides are named by writing
 * direction: positive is toward the trailing edge, which is the left one in Arabic.
 */

export type SwipeAnswer = "positive" | "negative";

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

export const towardTrailing = (dx: number, rtl: boolean): number => (rtl ? -dx : dx);

/** How far a card is dragged until its release answers. */
export const threshold = (width: number): number => clamp(0.35 * (width || 0), 110, 150);

/** A pointer that moves less only trembles. */
export const SLACK_PX = 12;

/** Whether a move drags the card. Anything steeper scrolls the page. */
export const started = (dx: number, dy: number): boolean =>
  Math.abs(dx) > SLACK_PX && Math.abs(dx) > 1.5 * Math.abs(dy);

/** What a release means; null: the card springs back. */
export function decide(
  dx: number,
  speed: number,
  width: number,
  rtl: boolean,
): { side: SwipeAnswer; via: CardVia } | null {
  const way = towardTrailing(dx, rtl);
  const side = way > 0 ? "positive" : "negative";
  if (Math.abs(way) >= threshold(width)) return { side, via: "swipe" };
  const isFling = Math.abs(speed) >= 800 && Math.abs(dx) >= 48 && Math.sign(speed) === Math.sign(dx);
  return isFling ? { side, via: "fling" } : null;
}

/** Degrees; a card tips the way it moves. */
export const tilt = (dx: number, thr: number, reduce: boolean): number =>
  reduce ? 0 : 8 * clamp(dx / thr, -1.25, 1.25);

/** `progress` is the share of the threshold. */
export function hintOpacity(progress: number): number {
  if (progress < 0.2) return 0;
  return progress >= 1 ? 1 : ((progress - 0.2) / 0.8) * 0.7;
}

export const washAlpha = (progress: number): number => (progress >= 1 ? 0.12 : clamp(progress, 0, 1) * 0.08);

export const exitMs = (remaining: number, speed: number): number =>
  clamp(Math.abs(speed) > 1 ? (Math.abs(remaining) / Math.abs(speed)) * 1000 : 260, 160, 260);

export function keySide(key: string, rtl: boolean): SwipeAnswer | null {
  if (key === "ArrowRight") return rtl ? "negative" : "positive";
  if (key === "ArrowLeft") return rtl ? "positive" : "negative";
  return null;
}

/** 1 for a way to the right of the screen, -1 to its left. */
export const screenSign = (side: "t" | "l" | SwipeAnswer, rtl: boolean): 1 | -1 =>
  (side === "t" || side === "positive") !== rtl ? 1 : -1;
