import type { LogEvent } from "../../base/log.ts";
import { createTurns } from "../../base/turns.ts";
import type { Meetings } from "../../meetings/index.ts";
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
  rules: Pick<Rules, "combined" | "serverId">;
};

export type FilingAndTitle = ReturnType<typeof createFilingAndTitle>;

/** Tells the server when a meeting was filed elsewhere or renamed: only what changed since it last heard. */
export function createFilingAndTitle({ api, getMe, log, rules }: FilingAndTitleDeps) {
  const inTurn = createTurns();

  async function patch(store: Meetings, record: MeetingRecord, isFilingOnly: boolean): Promise<void> {
    const id = rules.serverId(record);
    if (!id) return;
    const body = toCreate(record, getMe());
    const [now, before] = [sentOf(body), record.server?.sent];
    const { orgId, orgState, resolvedBy, context, title } = body;
    const changes: MeetingPatch = {
      ...(now.orgId !== before?.orgId && { orgId }),
      ...(now.orgState !== before?.orgState && { orgState }),
      ...(now.resolvedBy !== before?.resolvedBy && { resolvedBy }),
      ...(!isFilingOnly && context && now.context !== before?.context && { context }),
      ...(!isFilingOnly && title && now.title !== before?.title && { title }),
    };
    if (Object.keys(changes).length === 0) return;
    await thisSession(api)(() => api.updateMeeting(id, changes));
    const sent = { ...now, context: before?.context ?? "", title: before?.title ?? "" };
    if (changes.context) sent.context = now.context;
    if (changes.title) sent.title = now.title;
    record.server = { ...record.server, sent };
    store.save(record, false);
  }

  const sendPatch = (store: Meetings, record: MeetingRecord, { isFilingOnly = false } = {}): Promise<void> =>
    inTurn(() => patch(store, record, isFilingOnly));

  return {
    sendPatch,
    async onMeta(store: Meetings, record: MeetingRecord): Promise<void> {
      try {
        // With its new filing the server can remove a text that it may no longer have; no name goes with it.
        await sendPatch(store, record, { isFilingOnly: Boolean(rules.combined(store, record)) });
      } catch (error) {
        log("meta-failed", { code: codeOf(error) });
      }
    },
  };
}
