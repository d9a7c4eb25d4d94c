import { existsSync, readdirSync, readFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { faultOf } from "../base/error-message.ts";
import { blankMeeting, type MeetingRecord, readMeeting, rowOf } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

const MEETING_ID = /^[A-Za-z0-9][A-Za-z0-9._-]*$/;

/** Ids come from windows and documents too: none may name another folder. */
export function dir(store: Meetings, id: string): string {
  if (typeof id !== "string" || !MEETING_ID.test(id) || id.includes(".."))
    throw new Error("not a meeting id");
  return join(store.options.root, id);
}

export function load(store: Meetings, id: string): MeetingRecord {
  const cached = store.cache.get(id);
  if (cached) return cached;
  const meeting = read(store, id);
  store.cache.set(id, meeting);
  return meeting;
}

function read(store: Meetings, id: string): MeetingRecord {
  const meeting = recordIn(readFileSync(join(store.dir(id), "meeting.json"), "utf8"));
  if (!meeting) throw new Error("this meeting's record is damaged");
  return meeting;
}

/** Undefined for what the disk has made of one: it may have cut it, or filled it with zeros. */
export const recordIn = (text: string): MeetingRecord | undefined =>
  readMeeting(attempt(() => JSON.parse(text)));

/** The record's file was read and holds none. A file that can't be opened now may be whole. */
export function isDamaged(store: Meetings, id: string): boolean {
  const text = attempt(() => readFileSync(join(store.dir(id), "meeting.json"), "utf8"));
  return text !== undefined && !recordIn(text);
}

/** The record, or as much as is known of a damaged one. */
export function known(store: Meetings, id: string): MeetingRecord {
  if (!isDamaged(store, id)) return store.load(id);
  const { title, startedAt = 0, timezone, exportDir, server } = store.rows.get(id);
  return {
    ...{ ...blankMeeting(id), title, startedAt },
    ...(timezone && { timezone }),
    ...(exportDir && { exportDir }),
    ...(server && { server }),
  };
}

/** There is no such meeting, or what can't be an id. A drive that is away has deleted nothing. */
export function isDeleted(store: Meetings, id: string): boolean {
  return existsSync(store.options.root) && !attempt(() => existsSync(join(store.dir(id), "meeting.json")));
}

/**
 * Does something with many records at once, and lets go of those that nobody held before: a whole store would fill the
 * memory. The work must end at once and hand no record on. One that can't be read is left out.
 */
export function withRecords<Result>(
  store: Meetings,
  ids: readonly string[],
  work: (meetings: MeetingRecord[]) => Result,
): Result {
  const lent: (() => void)[] = [];
  const borrow = (id: string) => {
    const meeting = read(store, id);
    lent.push(store.cache.lend(id, meeting));
    return meeting;
  };
  try {
    return work(ids.flatMap((id) => attempt(() => store.cache.get(id) ?? borrow(id)) ?? []));
  } finally {
    for (const giveBack of lent) giveBack();
  }
}

export function save(store: Meetings, meeting: MeetingRecord, emit: boolean): boolean {
  if (store.isGone(meeting)) return false;
  const file = join(store.dir(meeting.id), "meeting.json");
  let saved = true;
  try {
    // A deleted meeting must not come back because some work still had its record.
    if (!existsSync(dirname(file))) throw new Error("the meeting's folder is gone");
    atomicWrite(file, JSON.stringify(meeting), { flush: true });
    store.rows.set(meeting.id, rowOf(meeting));
  } catch (error) {
    saved = false;
    // Without its folder it is deleted; without any folder the drive is away.
    if (existsSync(dirname(file)) || !existsSync(store.options.root)) store.due.record(meeting);
    store.options.log({ ev: "meeting-save-failed", id: meeting.id, error: faultOf(error, 120) });
  }
  store.cache.set(meeting.id, meeting);
  if (emit) store.emit("update", meeting);
  // Where this one found room, others may.
  if (saved) store.due.roomFound();
  return saved;
}

export function ids(store: Meetings): string[] {
  return readdirSync(store.options.root).sort().reverse();
}
