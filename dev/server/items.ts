import { createHash } from "node:crypto";
import { type FollowupKind, mmss } from "../../src/record/index.ts";
import { type MeetingFacts, readMeeting } from "../language-model/rules.ts";
import type { StoredMeeting, Tap } from "./store.ts";

/** Something that a person can answer to: a follow-up, a decision or task that was heard, or a question about links. */
export type Item = {
  id: string;
  kind: FollowupKind | "decision" | "task" | "link_question";
  text: string;
  at: string;
  owner?: string | null;
  due?: string | null;
  /** The earlier meetings that it is about. */
  earlier?: EarlierMeeting[];
  tap: Tap;
};
export type EarlierMeeting = { id: string; title: string; date: string };

/** Each line that was said, with its time mark. */
export function transcriptOf({ held }: StoredMeeting): string {
  return Object.values(held.pieces)
    .flatMap(({ lines }) => lines.map(({ t, text }) => `[${mmss(t)}] ${text}`))
    .join("\n");
}

export function wordsOf({ held }: StoredMeeting): number {
  const lines = Object.values(held.pieces).flatMap((piece) => piece.lines);
  return lines.flatMap(({ text }) => text.split(/\s+/).filter(Boolean)).length;
}

export const factsOf = (meeting: StoredMeeting): MeetingFacts =>
  readMeeting(transcriptOf(meeting), new Date(meeting.startedAt));

/** The same words give the same id, however often they are read. */
export function idOf(text: string): string {
  return createHash("sha256").update(text).digest("hex").slice(0, 16);
}

export const isFollowUp = ({ kind }: Item): boolean =>
  kind !== "decision" && kind !== "task" && kind !== "link_question";

export function itemsOf({ held }: StoredMeeting, facts: MeetingFacts): Item[] {
  const item = (kind: Item["kind"], text: string, at: string | null): Item => {
    const id = idOf(text);
    return { id, kind, text, at: at ?? "", tap: held.taps[id] ?? {} };
  };
  return [
    ...facts.questions.map(({ text, at }) => item("ask", text, at)),
    ...facts.remarks.map(({ kind, text, at }) => item(kind, text, at)),
    ...facts.decisions.map(({ text, at }) => item("decision", text, at)),
    ...facts.tasks.map(({ task, owner, due }) => {
      const heard = item("task", task, null);
      return { ...heard, owner, due, ...heard.tap.edits };
    }),
  ];
}
