import { isDeepStrictEqual } from "node:util";
import { carriedTicks } from "../../minutes/index.ts";
import { isDefaultTitle, type MeetingRecord } from "../../record/index.ts";
import { summaryIn } from "../answers/summary.ts";
import type { Meeting } from "../api/meeting-shapes.ts";
import { applyCard, type LocalId } from "./live-state.ts";
import { createRemembered } from "./remembered.ts";

/** Takes over finished meetings from the server, and remembers what must not get into their files. */
export function createMinutesMapping() {
  const remembered = createRemembered();
  return {
    ...remembered,
    /** Changes the record and returns it. */
    applyMinutes(record: MeetingRecord, meeting: Meeting, localId: LocalId): MeetingRecord {
      const { id, status, rev, summary, todo, error, lang } = meeting;
      remembered.note(meeting);
      record.server = { ...record.server, ...(id && { id }), ...(status && { status }), rev };
      // The server has removed its copy, or could write nothing this time: the minutes stay, and should the meeting
      // go there again, all of it must.
      if (summary === null && record.summary) {
        record.server = { ...record.server, acked: [] };
        if (error) record.error = error;
        return record;
      }
      if (summary && record.summary && record.todo)
        record.todo = carriedTicks(record.todo, record.summary.actionItems, summary.actionItems);
      // The server's way to write the same minutes is shorter.
      if (summary !== undefined && !isDeepStrictEqual(summaryIn(record.summary), summary))
        record.summary = summary;
      if (record.summary?.title && isDefaultTitle(record.title)) record.title = record.summary.title;
      if (todo) record.todo = todo;
      applyCard(record, meeting, localId);
      if (meeting.speakers) applySpeakers(record, meeting.speakers);
      // An unfinished copy has no outcome, and of minutes that are held back here the server knows nothing.
      const isFinished = !status || status === "done";
      const isHeldHere = record.pending && !record.summary && !meeting.pending;
      if (isFinished && !isHeldHere) applyOutcome(record, meeting);
      record.lang = lang || record.lang;
      return record;
    },
  };
}

export type MinutesMapping = ReturnType<typeof createMinutesMapping>;

function applySpeakers(record: MeetingRecord, speakers: NonNullable<Meeting["speakers"]>): void {
  const { lines, transcript, pending } = record.speakers ?? {};
  const isOver = speakers.state === "done" || speakers.state === "failed";
  record.speakers = {
    ...speakers,
    ...(lines !== undefined && { lines }),
    ...(speakers.state === "done" && transcript && { transcript }),
    ...(pending && !isOver && { pending }),
  };
}

function applyOutcome(record: MeetingRecord, { error, errorCode, pending }: Meeting): void {
  record.error = error;
  delete record.errorCode;
  if (errorCode) record.errorCode = errorCode;
  delete record.pending;
  if (pending) record.pending = pending === "unsorted" ? "context" : pending;
}
