import type { LogFields, LogLevel } from "../base/log.ts";
import type { MeetingRecord } from "../record/index.ts";

export type EmitEvent = (event: string, fields: LogFields, level?: LogLevel) => void;

const MAX_EVENTS = 120;
/** These explain why a meeting ended: none of them may be missing. */
const ALWAYS = ["meeting.end_signal", "meeting.end_quick"];

/**
 * What the diagnostics are told of a meeting's call. The events are limited, since a device that comes and goes would flood
 * them.
 */
export function createEndEvents(emit: EmitEvent) {
  let countedFor = "";
  let count = 0;
  return (event: string, meeting: MeetingRecord, fields: LogFields): void => {
    const { id, server } = meeting;
    const ids = { id, ...(server?.id && { serverId: server.id }) };
    if (countedFor !== id) {
      countedFor = id;
      count = 0;
    }
    if (!ALWAYS.includes(event) && ++count > MAX_EVENTS) {
      if (count === MAX_EVENTS + 1) emit("meeting.call_events_capped", { ...ids, count: MAX_EVENTS }, "warn");
      return;
    }
    emit(event, { ...ids, ...fields }, "info");
  };
}
