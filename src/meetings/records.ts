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

/** Undefined for a file that the disk has damaged: cut off, or filled with zeros. */
export const recordIn = (text: string): MeetingRecord | undefined =>
  readMeeting(attempt(() => JSON.parse(text)));

/** The record's file can be read and holds no record. One that can't be opened just now may be whole. */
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

/** There is no meeting of this id. While the store's drive is away, none counts as deleted. */
export function isDeleted(store: Meetings, id: string): boolean {
  return existsSync(store.options.root) && !attempt(() => existsSync(join(store.dir(id), "meeting.json")));
}

/**
 * Hands many records to `work`, and then lets go of those that were not in memory before: a whole store would fill it.
 * So `work` keeps no record and waits for nothing. A record that can't be read is left out.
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
    // A meeting without its folder was deleted, unless the whole store is missing: then its drive is away.
    if (existsSync(dirname(file)) || !existsSync(store.options.root)) store.due.record(meeting);
    store.options.log({ ev: "meeting-save-failed", id: meeting.id, error: faultOf(error, 120) });
  }
  store.cache.set(meeting.id, meeting);
  if (emit) store.emit("update", meeting);
  // Where this record found room, others may, too.
  if (saved) store.due.writeUnsaved();
  return saved;
}

export function ids(store: Meetings): string[] {
  return readdirSync(store.options.root).sort().reverse();
}
