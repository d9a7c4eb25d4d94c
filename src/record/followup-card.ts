/** What a sharp colleague would slide across the table: questions, better ideas, doubts, links and loose ends. */
export type FollowupCard = Record<FollowupKind, FollowupItem[]> & {
  held?: HeldItem[];
  at?: number;
  elapsed?: number;
  words?: number;
  /** The closing card, written with the minutes. */
  final?: boolean;
  /** The meeting's text may not go to a model while it records. */
  off?: boolean;
  failNote?: string;
  retryAt?: number;
  stream?: unknown[];
};

export const KINDS = ["ask", "better", "check", "link", "loose"] as const;
export type FollowupKind = (typeof KINDS)[number];

export type FollowupItem = {
  id?: string;
  /** The text, under the name of its kind: ask, better, check, and one for both link and loose. */
  q?: string;
  idea?: string;
  claim?: string;
  item?: string;
  why?: string;
  note?: string;
  basis?: "record" | "knowledge";
  at?: string;
  ref?: EarlierRef;
  score?: number;
  held?: boolean;
  planned?: boolean;
  auto?: boolean;
};

/** An item that rests on an earlier meeting and waits for the owner's answer. */
export type HeldItem = { kind: FollowupKind; item: FollowupItem };

export type EarlierRef = { id: string; title: string; date: string; note?: string };

export function blankCard(): FollowupCard {
  return { ask: [], better: [], check: [], link: [], loose: [] };
}
