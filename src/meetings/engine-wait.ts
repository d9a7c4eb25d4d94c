import type { MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { notWritten } from "./not-written.ts";

/** Why pieces wait: the speech package is still downloading, or the engine doesn't start. */
export type EngineWait = "download" | "engine" | "";

/** Keeps the speech engines loaded for this meeting. */
export async function hold(store: Meetings, meeting: MeetingRecord): Promise<boolean> {
  if (store.held.has(meeting.id)) return true;
  store.held.add(meeting.id);
  try {
    return await store.live().hold();
  } catch {
    return false;
  }
}

export function unhold(store: Meetings, meeting: MeetingRecord): void {
  if (store.held.delete(meeting.id)) store.live().release();
}

export function waitingForEngine(_store: Meetings): EngineWait {
  return notWritten("waitingForEngine");
}
export function engineWaitText(_store: Meetings): string {
  return notWritten("engineWaitText");
}
export function engineBroken(_store: Meetings): string | null {
  return notWritten("engineBroken");
}
export function engineDown(_store: Meetings): void {
  notWritten("engineDown");
}
export async function probeEngine(_store: Meetings): Promise<boolean> {
  return notWritten("probeEngine");
}
export function holdForEngine(_store: Meetings, _meeting: MeetingRecord): boolean {
  return notWritten("holdForEngine");
}
export function engineReady(_store: Meetings): number {
  return notWritten("engineReady");
}
