/*
 * Turns the account's event stream into calls of typed listeners. `keepStream` holds the
 * connection and passes each event to `onEvent`, which parses its data and lets `tell` choose the
 * listener by the event's kind. Fields are checked one by one, so a missing or odd value becomes a
 * default or drops the event.
 */
import { isRecord } from "../../base/is-record.ts";
import type { ApiError } from "../api/api-error.ts";
import { keepStream, type StreamDeps, type StreamHandle } from "./kept-stream.ts";

type MeetingChange = { id: string; deleted: boolean };
type LiveChange = { id: string; live: boolean; rev: number; paused?: boolean };
type ShareChange = { id: string; shared: boolean; filed?: true };

export type UserWatch = {
  onChanged?: (change: MeetingChange) => void;
  onLiveChanged?: (change: LiveChange) => void;
  onShareChanged?: (change: ShareChange) => void;
  onCommitmentChanged?: (change: { id: string; rev: number }) => void;
  onSettingsChanged?: (change: { area: "reminders" }) => void;
  /** At each connection: what happened while the stream was down is not sent again. */
  onOpen?: () => void;
  onGiveUp?: (error: ApiError) => void;
  lastEventId?: string;
};

/** What happens to the account on all its devices. */
export function watchUser(deps: StreamDeps, watch: UserWatch = {}): StreamHandle {
  return keepStream(deps, {
    path: "/v1/events",
    lastEventId: watch.lastEventId,
    onOpen: watch.onOpen,
    onGiveUp: watch.onGiveUp,
    onEvent({ event, data }) {
      const change: unknown = JSON.parse(data);
      if (isRecord(change)) tell(watch, event, change);
    },
  });
}

function tell(watch: UserWatch, event: string, change: Record<string, unknown>): void {
  // Commitments and settings may also name themselves in their data.
  const isUnnamed = event === "message";
  const kind = isUnnamed ? change.type : event;
  if (kind === "settings.changed") {
    // A missing area counts as reminders; any other area is dropped. This comes before the id
    // check because a settings change needs no id.
    if (!change.area || change.area === "reminders") watch.onSettingsChanged?.({ area: "reminders" });
    return;
  }
  // A missing, empty or zero id ends up as "" and drops the event; a number such as 12 becomes
  // "12".
  const id = change.id ? String(change.id) : "";
  if (!id) return;
  const rev = typeof change.rev === "number" ? change.rev : 0;
  if (kind === "commitment.changed") watch.onCommitmentChanged?.({ id: id.slice(0, 64), rev });
  // Past this point the kind must be the event's own name: a "message" whose data says
  // "meeting.changed" reaches no listener.
  if (isUnnamed) return;
  if (kind === "meeting.changed") watch.onChanged?.({ id, deleted: change.deleted === true });
  if (kind === "share.changed")
    watch.onShareChanged?.({
      id,
      shared: change.shared === true,
      ...(change.filed === true && { filed: true }),
    });
  // Anything but true, such as "yes", counts as not live, and `paused` is left out unless it is a
  // boolean.
  if (kind === "live.changed")
    watch.onLiveChanged?.({
      id,
      live: change.live === true,
      rev,
      ...(typeof change.paused === "boolean" && { paused: change.paused }),
    });
}
