import { isRecord } from "../base/is-record.ts";
import type { CalendarEvent } from "../record/index.ts";
import { domainOf, titleWords } from "./context-text.ts";
import type { ContextOrg } from "./contexts.ts";

const MINUTE = 60_000;

/**
 * The calendar event that a call belongs to: the strongest sign of the call's organisation. Of several that fit equally well
 * the first is taken, but null when they belong to different organisations.
 */
export function pickEvent(
  events: readonly CalendarEvent[],
  { callStart, windowTitle }: { callStart: number; windowTitle?: string | null | undefined },
  orgs: readonly ContextOrg[],
): CalendarEvent | null {
  const shown = new Set(titleWords(windowTitle));
  let left = events.filter((event) => fits(event, callStart));
  left = best(left, (event) => titleWords(event.title).filter((word) => shown.has(word)).length);
  left = best(left, (event) => -Math.abs(event.start! - callStart));
  const owners = new Set(left.map((event) => orgOfAddress(event.account, orgs) ?? event.id ?? event));
  return owners.size === 1 ? left[0]! : null;
}

/** A call may start a little early or late, even just after the event's end. */
function fits(event: CalendarEvent, callStart: number): boolean {
  return (
    isRecord(event) &&
    !event.declined &&
    !event.allDay &&
    Boolean(event.onlineUrl || event.onlineUrlHost) &&
    typeof event.start === "number" &&
    typeof event.end === "number" &&
    callStart >= event.start - 10 * MINUTE &&
    callStart <= event.end + 15 * MINUTE
  );
}

function best(events: CalendarEvent[], score: (event: CalendarEvent) => number): CalendarEvent[] {
  const top = Math.max(...events.map(score));
  return events.filter((event) => score(event) === top);
}

/** The organisation that an address belongs to: by the address itself, else by its domain. */
export function orgOfAddress(
  address: string | null | undefined,
  orgs: readonly ContextOrg[],
): ContextOrg | undefined {
  const wanted = (address ?? "").trim().toLowerCase();
  if (!wanted) return undefined;
  return (
    orgs.find((org) => org.emails.includes(wanted)) ??
    (wanted.includes("@") ? orgs.find((org) => org.domains.includes(domainOf(wanted))) : undefined)
  );
}
