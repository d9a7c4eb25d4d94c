import type { Segment } from "./meeting-record.ts";
import type { WorkContext } from "./work-context.ts";

/** The server's copy of a meeting, and what the server was last told of it. */
export type ServerLink = {
  /** The id that was chosen for the server, until its answer to the creation has arrived. */
  pendingId?: string;
  /** Present once the server has the meeting. */
  id?: string;
  /** The pieces that the server has taken, by their numbers. */
  acked?: number[];
  /** Those of `acked` that were sent without text, since no speech engine had been able to read them. */
  unread?: number[];
  status?: string;
  rev?: number;
  /** The account that the meeting belongs to. Absent for a guest's: the next account to sign in gets it. */
  user?: string;
  /** Set when the account in `user` was deleted here: a digest of its address, by which its owner finds the meeting again. */
  left?: string;
  /** The owner wants this one meeting on the server although its organisation's stay here. */
  override?: true;
  /** A guest had said no to the server before the account took the meeting over: an earlier yes of the account doesn't count. */
  isGuests?: true;
  /** The meeting was filed or renamed, and the server may not have heard of that yet. */
  untold?: true;
  sent?: {
    orgId: string | null;
    orgState: WorkContext["state"];
    resolvedBy: WorkContext["resolvedBy"];
    context: string;
    title: string;
  };
  /** The meeting went up after it was finished here. */
  imported?: boolean;
  /** The language that the server's transcription has settled on. */
  sttLang?: string;
  /** The device that recorded it. */
  device?: string;
};

/** What the server makes of a meeting while it records. */
export type LiveView = {
  topic: string | null;
  topics: { topic: string; at: string }[];
  needsAction: Record<string, unknown>[];
  feed: Record<string, unknown>[];
  rev: number;
  cardsV?: 1;
  cards?: unknown[];
};

export type SpeakersState = {
  state?: "none" | "uploading" | "processing" | "done" | "failed";
  list?: Speaker[];
  /** The server's own transcript, with its speakers; pieces without files. */
  transcript?: (Segment | null | undefined)[];
  /** Which of the server's labels the record's own lines carry. */
  lines?: string;
  /** The whole recording waits to be sent. */
  pending?: boolean;
};

/** `auto`: the name was guessed from what was said. */
export type Speaker = { key: string; name?: string; auto?: boolean };
