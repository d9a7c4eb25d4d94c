import type { LogEvent } from "../../base/log.ts";
import { createTurns } from "../../base/turns.ts";
import { type Meetings, meetingsWhere } from "../../meetings/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { Me } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import type { MeetingPatch } from "../api/meeting-shapes.ts";
import { thisSession } from "../api/this-session.ts";
import { toCreate } from "../mapping/to-server.ts";
import { sentOf } from "./create-on-server.ts";
import type { Rules } from "./rules.ts";

type FilingAndTitleDeps = {
  api: Pick<Api, "generation" | "updateMeeting">;
  getMe(): Me | null;
  log: LogEvent;
  rules: Pick<Rules, "held" | "serverId">;
};

export type FilingAndTitle = ReturnType<typeof createFilingAndTitle>;

/** After these the server has decided; anything else may be different the next time. */
const REFUSED = ["bad_request", "forbidden", "not_found", "conflict", "too_large"];

/** Tells the server when a meeting was filed elsewhere or renamed: only what changed since it last heard. */
export function createFilingAndTitle({ api, getMe, log, rules }: FilingAndTitleDeps) {
  const inTurn = createTurns();

  async function patch(store: Meetings, record: MeetingRecord): Promise<void> {
    const id = rules.serverId(record);
    if (!id || !getMe()) return;
    // With its new filing the server can remove a text that it may no longer have; no name goes with it.
    const isHeld = rules.held(store, record) !== undefined;
    const body = toCreate(record, getMe());
    const [now, before] = [sentOf(body), record.server?.sent];
    const { orgId, orgState, resolvedBy, context, title } = body;
    const filing: MeetingPatch = {
      ...(now.orgId !== before?.orgId && { orgId }),
      ...(now.orgState !== before?.orgState && { orgState }),
      ...(now.resolvedBy !== before?.resolvedBy && { resolvedBy }),
    };
    const changes: MeetingPatch = {
      ...filing,
      ...(!isHeld && context && now.context !== before?.context && { context }),
      ...(!isHeld && title && now.title !== before?.title && { title }),
    };
    const hasNews = Object.keys(changes).length > 0;
    if (!hasNews && !record.server?.untold) return;
    if (hasNews) {
      await thisSession(api)(() => api.updateMeeting(id, changes));
      const sent = { ...now, context: before?.context ?? "", title: before?.title ?? "" };
      if (changes.context) sent.context = now.context;
      if (changes.title) sent.title = now.title;
      record.server = { ...record.server, sent };
      // The server has removed what was said: should the meeting come back to it, all of it must go again.
      if (isHeld && Object.keys(filing).length > 0) forgetSent(record);
    }
    // It may have been changed again on the way.
    const latest = toCreate(record, getMe());
    if (latest.title === title && latest.orgId === orgId) delete record.server?.untold;
    store.save(record, false);
  }

  const sendPatch = (store: Meetings, record: MeetingRecord): Promise<void> =>
    inTurn(() => patch(store, record));

  async function tell(store: Meetings, record: MeetingRecord): Promise<void> {
    try {
      await sendPatch(store, record);
    } catch (error) {
      const code = codeOf(error);
      log("meta-failed", { code });
      if (!REFUSED.includes(code)) return;
      delete record.server?.untold;
      store.save(record, false);
    }
  }

  return {
    sendPatch,
    async onMeta(store: Meetings, record: MeetingRecord): Promise<void> {
      if (!record.server?.id && !record.server?.pendingId) return;
      // Written down first: without a connection, the server hears of it with the next one.
      record.server = { ...record.server, untold: true };
      store.save(record, false);
      await tell(store, record);
    },
    /** What the server was not told when it happened. */
    async sendUntold(store: Meetings): Promise<void> {
      for (const record of meetingsWhere(store, ({ server }) => server?.untold)) await tell(store, record);
    },
  };
}

/** Every piece counts as unsent from now on. */
function forgetSent(record: MeetingRecord): void {
  const { unread: _, ...link } = record.server ?? {};
  record.server = { ...link, acked: [] };
}
