import type { MeetingRecord, Segment } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { notWritten } from "./not-written.ts";

export function segment(
  _store: Meetings,
  _index: number,
  _pcm: Uint8Array | null,
  _t0: number,
  _last: boolean,
  _elapsed: number,
): void {
  notWritten("segment");
}
export function enqueue(
  _store: Meetings,
  _meeting: MeetingRecord,
  _index: number | null,
  _catchUp: boolean,
): void {
  notWritten("enqueue");
}
export function pcmOf(_store: Meetings, _meeting: MeetingRecord, _piece: Segment): Uint8Array | null {
  return notWritten("pcmOf");
}
