import { createHash } from "node:crypto";
import { mmss } from "../../src/record/index.ts";
import { type MeetingFacts, readMeeting } from "../language-model/rules.ts";
import type { StoredMeeting, Tap } from "./store.ts";

/** Something that a person can answer to: a question, a decision or a task that was heard. */
export type Item = {
  id: string;
  kind: "ask" | "decision" | "task";
  text: string;
  at: string;
  owner?: string | null;
  due?: string | null;
  tap: Tap;
};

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

export function itemsOf({ held }: StoredMeeting, { questions, decisions, tasks }: MeetingFacts): Item[] {
  const item = (kind: Item["kind"], text: string, at: string | null): Item => {
    const id = idOf(text);
    return { id, kind, text, at: at ?? "", tap: held.taps[id] ?? {} };
  };
  return [
    ...questions.map(({ text, at }) => item("ask", text, at)),
    ...decisions.map(({ text, at }) => item("decision", text, at)),
    ...tasks.map(({ task, owner, due }) => {
      const heard = item("task", task, null);
      return { ...heard, owner, due, ...heard.tap.edits };
    }),
  ];
}
