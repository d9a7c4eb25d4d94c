import type { MeetingRecord } from "../record/index.ts";
import type { SpeechPiece, SpeechResult } from "./live-pipeline.ts";
import type { Meetings } from "./meetings.ts";
import { notWritten } from "./not-written.ts";

/** How the live queue came to run a piece. */
export type PieceTiming = { fast?: boolean; wait?: number; shed?: boolean };

export async function transcribeSeg(
  _store: Meetings,
  _meeting: MeetingRecord,
  _index: number,
  _timing: PieceTiming,
): Promise<void> {
  notWritten("transcribeSeg");
}
export async function retryFailed(_store: Meetings, _meeting: MeetingRecord): Promise<void> {
  notWritten("retryFailed");
}
export async function upgrade(_store: Meetings, _meeting: MeetingRecord): Promise<number> {
  return notWritten("upgrade");
}
export async function legacySeg(
  _store: Meetings,
  _piece: SpeechPiece,
  _options: { fast: boolean },
): Promise<SpeechResult> {
  return notWritten("legacySeg");
}
export async function viaBridge(_store: Meetings, _piece: SpeechPiece, _lang: string): Promise<string> {
  return notWritten("viaBridge");
}
