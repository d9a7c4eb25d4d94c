import { isDeepStrictEqual } from "node:util";
import { isRecord } from "../../base/is-record.ts";
import { carriedTicks } from "../../minutes/index.ts";
import { type GateVerdict, isDefaultTitle, type MeetingRecord } from "../../record/index.ts";
import type { Meeting } from "../api/meeting-shapes.ts";
import { atLeast0, type IdMap, lang } from "./field-rules.ts";
import { applyCard } from "./live-state.ts";
import { createRemembered } from "./remembered.ts";
import { speakersOf } from "./speakers.ts";
import { summaryOf } from "./summary.ts";

/** Takes over finished meetings from the server, and remembers what must not get into their files. */
export function createMinutesMapping() {
  const remembered = createRemembered();
  return {
    ...remembered,
    /** Changes the record and returns it. `ids` gives this computer's ids of earlier meetings. */
    applyMinutes(record: MeetingRecord, meeting: Meeting, ids: IdMap): MeetingRecord {
      if (!isRecord(meeting)) return record;
      const given: Record<string, unknown> = meeting;
      remembered.note(given);
      applyLink(record, given);
      const summary = summaryOf(given.summary);
      // The server has removed its copy, or could write nothing this time: the minutes stay, and should the meeting
      // go there again, all of it must.
      if ("summary" in given && !summary && record.summary) {
        record.server = { ...record.server, acked: [] };
        if (typeof given.error === "string" && given.error) record.error = given.error;
        return record;
      }
      // The server's way to write them is shorter.
      const isSame = isDeepStrictEqual(summaryOf(record.summary), summary);
      if (summary && record.summary && record.todo)
        record.todo = carriedTicks(record.todo, record.summary.actionItems ?? [], summary.actionItems);
      if ("summary" in given && !isSame) record.summary = summary;
      if (record.summary?.title && isDefaultTitle(record.title)) record.title = record.summary.title;
      if (isRecord(given.todo)) record.todo = { ...given.todo } as Record<string, boolean>;
      applyCard(record, given, ids);
      applySpeakers(record, given);
      // An unfinished copy has no outcome, and of minutes that are held back here the server knows nothing.
      const isFinished = !given.status || given.status === "done";
      const isHeldHere = record.pending && !record.summary && !given.pending;
      if (isFinished && !isHeldHere) applyOutcome(record, given);
      record.lang = lang(given.lang) || record.lang;
      return record;
    },
  };
}

export type MinutesMapping = ReturnType<typeof createMinutesMapping>;

function applyLink(record: MeetingRecord, { id, status, rev }: Record<string, unknown>): void {
  record.server = {
    ...record.server,
    ...(id ? { id: String(id) } : {}),
    ...(status ? { status: String(status) } : {}),
    rev: atLeast0(rev),
  };
}

function applySpeakers(record: MeetingRecord, given: Record<string, unknown>): void {
  const speakers = speakersOf(given);
  if (!speakers) return;
  const { lines, transcript, pending } = record.speakers ?? {};
  const isOver = speakers.state === "done" || speakers.state === "failed";
  record.speakers = {
    ...speakers,
    ...(lines !== undefined && { lines }),
    ...(speakers.state === "done" && transcript && { transcript }),
    ...(pending && !isOver && { pending }),
  };
}

function applyOutcome(record: MeetingRecord, { error, errorCode, pending }: Record<string, unknown>): void {
  record.error = typeof error === "string" ? error : "";
  delete record.errorCode;
  if (typeof errorCode === "string" && /^[a-z_]{1,40}$/.test(errorCode)) record.errorCode = errorCode;
  delete record.pending;
  if (typeof pending === "string" && pending)
    record.pending = pending === "unsorted" ? "context" : (pending as GateVerdict);
}
