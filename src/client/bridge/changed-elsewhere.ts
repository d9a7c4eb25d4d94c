import { cutText } from "../../base/cut-text.ts";
import { type MeetingRecord, unsortedContext } from "../../record/index.ts";
import type { Me } from "../api/account-shapes.ts";
import type { Meeting } from "../api/meeting-shapes.ts";
import { placeOf } from "../records/place-in-account.ts";
import { toCreate } from "../records/to-server.ts";
import { sentOf } from "./create-on-server.ts";

/**
 * Another device may have renamed a meeting or filed it elsewhere. This computer follows, except where its own person has
 * changed the same since the server was last told: that goes up.
 */
export function followChanges(record: MeetingRecord, meeting: Meeting, me: Me | null): void {
  const told = record.server?.sent;
  if (!told || !me) return;
  const title = cutText(meeting.title, 120);
  const own = sentOf(toCreate(record, me));
  if (title && own.title === told.title) record.title = title;

  // An older server may not say where it is filed.
  const { orgId = told.orgId, orgState = told.orgState } = meeting;
  const isUntouched = own.orgId === told.orgId && own.orgState === told.orgState;
  const isElsewhere = own.orgId !== orgId || own.orgState !== orgState;
  if (isUntouched && isElsewhere) {
    const { orgName: _, ...context } = record.context ?? unsortedContext();
    record.context = { ...context, ...placeOf(meeting, me) };
    // The yes to this one meeting was given where it lay.
    if (record.context.resolvedBy === "user") delete record.server?.override;
  }
  const now = sentOf(toCreate(record, me));
  record.server = {
    ...record.server,
    sent: {
      ...told,
      ...(now.title === title && { title }),
      ...(now.orgId === orgId &&
        now.orgState === orgState && { orgId, orgState, resolvedBy: now.resolvedBy }),
    },
  };
}
