import type { ServerCard } from "../../cards/card-shape.ts";
import type { LeaveSide } from "../../cards/leave-side.ts";

/** A card with the answers that the person has given here, also while the server doesn't know them yet. */
export type DrawnCard = ServerCard & {
  /** The person opened it; it can be folded again. */
  reopened?: true;
};

/** An answer that the server refused for good: the card comes back from the side to which it left. */
export type CardFailure = { key: string; cardId: string; side: LeaveSide | null; at: number };

export const CARD_VIA = ["swipe", "fling", "button", "key", "trackpad", "a11y"] as const;
export type CardVia = (typeof CARD_VIA)[number];

export type CardAnswer = {
  meetingId?: string;
  cardId: string;
  action: string;
  option?: string;
  /** Takes the answer back. */
  undo?: boolean;
  /** Of a task. */
  edits?: { owner?: string; due?: string };
  /** Tells a repeated answer from a new one. */
  key?: string;
  via?: CardVia;
  /** Sent to the server at once, without time for an undo. */
  now?: boolean;
};

type CardRef = { meetingId?: string; cardId: string };

export type CardActions = {
  "card:answer": CardAnswer;
  "card:expand": CardRef;
  "card:collapse": CardRef;
  "card:undo": { key: string };
  /** The time to undo stands still while the pointer rests on it. */
  "card:hold": { key: string; paused: boolean };
  "card:copy": CardRef;
  "card:open": { meetingId: string };
};
