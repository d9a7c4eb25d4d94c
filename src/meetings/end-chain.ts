import type { GateVerdict, MeetingRecord } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { notWritten } from "./not-written.ts";

/** Moves a folder to the Trash; resolves once it lies there. */
export type Trash = (folder: string) => Promise<void>;

export function stopping(_store: Meetings): void {
  notWritten("stopping");
}
export async function finalize(_store: Meetings, _meeting: MeetingRecord): Promise<void> {
  notWritten("finalize");
}
export function dropSilently(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("dropSilently");
}
export function gate(_store: Meetings, _meeting: MeetingRecord): GateVerdict | null {
  return notWritten("gate");
}
export function localGate(_store: Meetings, _meeting: MeetingRecord): GateVerdict | null {
  return notWritten("localGate");
}
export function setCloud(_store: Meetings, _org: string, _allow: boolean): void {
  notWritten("setCloud");
}
export function release(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("release");
}
export function generateAnyway(_store: Meetings, _id: string): void {
  notWritten("generateAnyway");
}
export async function regen(_store: Meetings, _id: string): Promise<void> {
  notWritten("regen");
}
export function reresolve(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("reresolve");
}
export async function summarize(
  _store: Meetings,
  _meeting: MeetingRecord,
  _options: { override: boolean },
): Promise<void> {
  notWritten("summarize");
}
export async function compress(_store: Meetings, _meeting: MeetingRecord): Promise<void> {
  notWritten("compress");
}
export function persist(_store: Meetings, _meeting: MeetingRecord): void {
  notWritten("persist");
}
export async function resume(_store: Meetings, _id: string): Promise<void> {
  notWritten("resume");
}
export function discard(_store: Meetings, _hard: boolean): void {
  notWritten("discard");
}
export async function remove(_store: Meetings, _id: string, _trash: Trash): Promise<void> {
  notWritten("remove");
}
