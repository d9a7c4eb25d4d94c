import type { ServerLink } from "./account-copy.ts";
import type { MeetingRecord, MeetingStatus, MeetingSummary } from "./meeting-record.ts";

/**
 * What lists and indexes show of a meeting, and what tells whether there is something to do for it. The store holds
 * a row for each of its meetings; all their records with all that was said would fill the memory.
 */
export type MeetingListRow = Partial<
  Pick<MeetingRecord, "startedAt" | "elapsed" | "date" | "exportDir" | "pending" | "finishRetry">
> & {
  id: string;
  title: string;
  /** "?": the record can't be read. */
  status: MeetingStatus | "?";
  /** Null for a meeting from before work contexts. */
  org?: string | null;
  project?: string | null;
  summary?: Pick<MeetingSummary, "summary" | "tags"> | null;
  server?: Pick<ServerLink, "id" | "pendingId" | "status" | "user" | "guest" | "untold">;
};

export function rowOf(meeting: MeetingRecord): MeetingListRow {
  const { id, title, status, startedAt, elapsed, date, context, exportDir, pending, finishRetry } = meeting;
  const { summary, server } = meeting;
  return {
    id,
    title,
    status,
    startedAt,
    elapsed,
    date,
    org: context ? (context.state === "unsorted" || !context.org ? "unsorted" : context.org) : null,
    project: context?.project,
    exportDir,
    pending,
    finishRetry,
    summary: summary && { summary: summary.summary, tags: summary.tags },
    server: server && {
      id: server.id,
      pendingId: server.pendingId,
      status: server.status,
      user: server.user,
      guest: server.guest,
      untold: server.untold,
    },
  };
}
