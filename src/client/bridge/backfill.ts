import { attempt } from "../../base/attempt.ts";
import type { Clock } from "../../base/clock.ts";
import type { LogEvent } from "../../base/log.ts";
import { type Meetings, meetingsWhere } from "../../meetings/index.ts";
import type { MeetingListRow, MeetingRecord } from "../../record/index.ts";
import type { Me } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import { thisSession } from "../api/this-session.ts";
import { atLeast0 } from "../mapping/field-rules.ts";
import { toCreate, toImport } from "../mapping/to-server.ts";
import { choose, sentOf } from "./create-on-server.ts";
import type { Rules } from "./rules.ts";

type BackfillDeps = {
  api: Pick<Api, "generation" | "importMeeting">;
  getMe(): Me | null;
  clock: Pick<Clock, "now">;
  log: LogEvent;
  rules: Pick<Rules, "held" | "isForeign">;
};

type Backfilled = { done: number; skipped: number; failed: number };
type BackfillOptions = {
  /** Only meetings of so many days. */
  days?: number;
  onProgress?: (progress: Backfilled & { total: number }) => void;
};

const DAY_MS = 24 * 60 * 60 * 1000;

/** Takes the minutes of meetings from before the account up to it, the oldest first. What was said stays here. */
export function createBackfill({ api, getMe, clock, log, rules }: BackfillDeps) {
  return async (store: Meetings, { days, onProgress }: BackfillOptions = {}): Promise<Backfilled> => {
    const counts = { done: 0, skipped: 0, failed: 0 };
    const me = getMe();
    if (!me) return counts;
    const inSession = thisSession(api);
    const since = days === undefined ? 0 : clock.now() - days * DAY_MS;
    const isDue = ({ status, summary, server }: MeetingListRow | MeetingRecord) =>
      status === "done" && summary && !server?.id;
    const meetings = meetingsWhere(store, (row) => isDue(row) && (row.startedAt ?? 0) >= since).sort(
      (a, b) => a.startedAt - b.startedAt,
    );
    const serverId = (localId: string) => attempt(() => store.load(localId))?.server?.id;

    for (const record of meetings) {
      // Another run, or a new end, may have taken it up meanwhile.
      const isOpen = isDue(record) && !store.isGone(record) && !rules.isForeign(record);
      if (!isOpen || rules.held(store, record)) counts.skipped++;
      else
        try {
          const id = choose(store, record, me);
          const body = toImport(record, serverId, me);
          const { status, rev } = await inSession(() => api.importMeeting(id, body));
          record.server = {
            id,
            status: status || "done",
            rev: atLeast0(rev),
            user: me.user.id,
            sent: sentOf(toCreate(record, me)),
            imported: true,
            acked: [],
          };
          store.save(record, false);
          counts.done++;
        } catch (error) {
          const code = codeOf(error);
          log("backfill-failed", { code });
          counts.failed++;
          // The others are for whoever signs in next.
          if (code === "session_changed") return counts;
        }
      attempt(() => onProgress?.({ ...counts, total: meetings.length }));
    }
    return counts;
  };
}
