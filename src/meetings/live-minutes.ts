import type { EarlierRef, LinkRelation, MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { notWritten } from "./not-written.ts";

/** What earlier meetings offer to a follow-up pass. */
export type History = {
  earlier: EarlierRef[];
  ranked: { id: string; score: number }[];
  info: Record<string, { title: string; date: string }>;
};

export type PassOptions = { final?: boolean; text?: string; override?: boolean };

export function liveAllowed(_store: Meetings, _meeting: MeetingRecord): boolean {
  return notWritten("liveAllowed");
}
export function localLiveAllowed(_store: Meetings, _meeting: MeetingRecord): boolean {
  return notWritten("localLiveAllowed");
}
export function fuAllowed(
  _store: Meetings,
  _meeting: MeetingRecord,
  _final: boolean,
  _override: boolean,
): boolean {
  return notWritten("fuAllowed");
}
export async function maybeFollowup(_store: Meetings, _meeting: MeetingRecord): Promise<void> {
  notWritten("maybeFollowup");
}
export async function followupPass(
  _store: Meetings,
  _meeting: MeetingRecord,
  _options: PassOptions,
): Promise<boolean> {
  return notWritten("followupPass");
}
export function history(_store: Meetings, _meeting: MeetingRecord, _text: string): History {
  return notWritten("history");
}
export function answerLink(_store: Meetings, _id: string, _source: string, _relation: LinkRelation): boolean {
  return notWritten("answerLink");
}
export function liveExport(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("liveExport");
}
export function writeLive(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("writeLive");
}
export function dropLive(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("dropLive");
}
