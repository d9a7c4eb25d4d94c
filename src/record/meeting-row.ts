import { listOf, moment, number, oneOf, orNull, recordOf, type Shaped, string } from "../base/shapes.ts";
import { restsOn } from "./meeting-links.ts";
import { EXPORT_DUE, FINISH_RETRY, GATE_VERDICT, type MeetingRecord, STATUSES } from "./meeting-record.ts";
import { wordCount } from "./transcript.ts";
import { isUnsorted } from "./work-context.ts";

/**
 * What lists and indexes show of a meeting, and what tells whether there is something to do for it. The store keeps these
 * rows in memory, which the whole records of all meetings would fill.
 */
export interface MeetingListRow extends Shaped<typeof MEETING_ROW> {}
export const MEETING_ROW = recordOf(
  {
    id: string,
    title: string,
    /** "?": the record can't be read. */
    status: oneOf("?", ...STATUSES),
  },
  {
    startedAt: moment,
    timezone: string,
    elapsed: number,
    date: string,
    /** Null for a meeting from before work contexts. */
    org: orNull(string),
    project: orNull(string),
    exportDir: string,
    exportDue: EXPORT_DUE,
    copy: string,
    pending: GATE_VERDICT,
    finishRetry: FINISH_RETRY,
    /** Of the summary only the first sentence. */
    summary: orNull(recordOf({ summary: string, tags: listOf(string) })),
    /** The account's copy came without words, which may follow with the meeting's folder. */
    awaitsWords: oneOf(true),
    /** The earlier meetings that this one names. When one of them is deleted, its name goes from here, too. */
    restsOn: listOf(string),
    server: recordOf(
      {},
      {
        id: string,
        pendingId: string,
        status: string,
        user: string,
        left: string,
        override: oneOf(true),
        isGuests: oneOf(true),
        untold: oneOf(true),
      },
    ),
  },
);

export function rowOf(meeting: MeetingRecord): MeetingListRow {
  const { id, title, status, startedAt, timezone, elapsed, date, context, pending, finishRetry } = meeting;
  const { exportDir, exportDue, copy, summary, server } = meeting;
  const earlier = restsOn(meeting);
  return {
    id,
    title,
    status,
    startedAt,
    timezone,
    elapsed,
    date,
    org: context ? (isUnsorted(context) ? "unsorted" : context.org) : null,
    project: context?.project,
    exportDir,
    exportDue,
    copy,
    ...(meeting.fromServer && wordCount(meeting) === 0 && { awaitsWords: true }),
    pending,
    finishRetry,
    ...(earlier.length > 0 ? { restsOn: earlier } : {}),
    summary: summary && { summary: firstSentence(summary.summary), tags: summary.tags },
    server: server && {
      id: server.id,
      pendingId: server.pendingId,
      status: server.status,
      user: server.user,
      left: server.left,
      override: server.override,
      isGuests: server.isGuests,
      untold: server.untold,
    },
  };
}

function firstSentence(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  return line.match(/^.*?[.!?؟](?= )/)?.[0] ?? line;
}
