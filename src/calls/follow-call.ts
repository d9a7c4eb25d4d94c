import { pageOf } from "./call-page.ts";
import { type CallTimings, T_DEFAULT } from "./call-rules.ts";
import { isClosedOnRelease, LEAVE_MS } from "./call-window.ts";
import {
  ABSENCE_MS,
  type CallEpisode,
  type CallFamily,
  type CallPage,
  type Hold,
  newEpisode,
} from "./family.ts";
import { isSameCall, seePage } from "./same-call.ts";
import type { TitleMatch } from "./windows.ts";

export type Facts = { T: CallTimings; now: number };

/** Whoever hangs up lets go of microphone and speaker within this time; else the microphone was muted before. */
const HANG_UP_MS = 2_000;
/** A lost connection is back so soon. */
export const LOST_MS = 30_000;

/**
 * Writes down what the signs of this moment say of the call that is known: whether it is heard, whether its page is in sight
 * or another call's, and whether it was hung up.
 */
export function followCall(family: CallFamily, now: number): void {
  const { ep, input, output, titleState, titlesAt } = family;
  if (!ep) return;
  const isQuiet = ep.page !== undefined && isUnheard(family, ep.page);
  if (ep.page && isQuiet) ep.page.quietAt ??= now;
  const page = pageOf(family);
  if (page && isSameCall(ep, page) !== false) {
    // Titles from before may show the page of the last call.
    if (!isQuiet && titlesAt > Math.max(input.back, output.back)) delete ep.page?.quietAt;
    family.openBefore = seePage(family, ep, page, now).beside;
  } else {
    if (ep.page && (titleState === "ok" || titleState === "none")) {
      ep.page.goneAt ??= now;
      if (!input.held) ep.leftAt ??= now;
      else if (isOtherMicrophone(family)) ep.leftAt = undefined;
    }
    // Another call: somebody looks at its page, or joins it.
    if (page && !isKnownNext(ep, page)) ep.next = newEpisode();
    if (ep.next) followCall({ ...family, ep: ep.next }, now);
  }
  if (ep.hungUpAt !== undefined && wentOn(family, ep.hungUpAt, now))
    Object.assign(ep, { hungUpAt: undefined, leftAt: undefined });
  ep.hungUpAt ??= hungUpSince(family, now);
}

/** Nobody is heard in it any more; what still is may be songs, where a call keeps its microphone. */
const isUnheard = (family: CallFamily, { seenAt }: CallPage): boolean =>
  family.output.held ? isSurelyLeft(family) : family.output.until >= seenAt;

/** It was let go only for a moment, or for a few seconds in which the call was still heard. */
const isOtherMicrophone = ({ ep, input, output }: CallFamily): boolean =>
  input.since < (ep?.leftAt ?? 0) ||
  (output.held && output.since <= input.until && input.back - input.until < LEAVE_MS);

/** Once the next call was joined, other pages are looked at beside that one. */
const isKnownNext = ({ next }: CallEpisode, page: TitleMatch): boolean =>
  next !== undefined && (next.joined !== undefined || isSameCall(next, page) !== false);

/**
 * Its application keeps the microphone of a muted call, and has let go of it: the call was left. What is still heard there is
 * another page.
 */
export const isSurelyLeft = (family: CallFamily): boolean => !family.input.held && hasLetGo(family);

/** Its microphone was let go in the midst of the call, whatever has taken it since. */
const hasLetGo = ({ rule, input, output, ep }: CallFamily): boolean => {
  if (!rule.keepsMicrophone || !ep?.page || input.until < ep.page.seenAt) return false;
  // In a preview nobody is heard yet: whoever switches the microphone off there, and joins, is in the call.
  return output.until >= ep.page.seenAt || output.back < input.until - HANG_UP_MS;
};

/**
 * After End the countdown asks: beside songs only the microphone tells of the next call, where the last one's page has stayed
 * open or has the same name.
 */
export function isTakenAnew(family: CallFamily, { T, now }: Facts): boolean {
  const { ep, input } = family;
  const awayMs = Math.max(input.back - input.until, now - (ep?.leftAt ?? now));
  return input.held && hasLetGo(family) && input.back > (ep?.endedAt ?? now) && awayMs >= T.endQuietRecMs;
}

/** Microphone and page went together: somebody has left, and not muted first and then looked elsewhere. */
export const micWentWithPage = ({ ep, input }: CallFamily): boolean =>
  ep?.page?.goneAt !== undefined && Math.abs(ep.page.goneAt - input.until) < LEAVE_MS;

/** What was still held of the call went with its page: it was left. Whoever only loses the connection keeps the page. */
export const devicesWentWithPage = ({ ep, use }: CallFamily): boolean =>
  ep?.hungUpAt !== undefined &&
  ep.page?.goneAt !== undefined &&
  // What was held since may be the preview of the next call.
  isClosedOnRelease(ep.page.goneAt, Math.min(use.until, ep.hungUpAt));

/** Since when the call seems to be hung up. */
function hungUpSince(family: CallFamily, now: number): number | undefined {
  const { ep, input, use } = family;
  const goneAt = ep?.page?.goneAt ?? now;
  // A muted listener beside another page may only have lost the connection.
  const isListener = !isSurelyLeft(family) && goneAt < use.until && use.until - input.until > LEAVE_MS;
  if (!use.held && !isListener) return use.until;
  const isLeft = isSurelyLeft(family) && micWentWithPage(family) && now - input.until >= LEAVE_MS;
  return isLeft ? input.until : undefined;
}

/** Whether a call that seemed to be hung up goes on: only its connection was lost. */
function wentOn(family: CallFamily, hungUpAt: number, now: number): boolean {
  const { ep, input, output, use, rule, titlesAt } = family;
  if (!ep?.page) return use.held;
  // The call that was joined since is over, too; or it was the same, by another name.
  if (ep.next?.joined && ep.next.hungUpAt !== undefined) return false;
  const { goneAt } = ep.page;
  if (goneAt === undefined) {
    // Whoever spoke in it is back with their microphone: the speaker alone may be another page's.
    const isOther = isSurelyLeft(family) && hungUpAt - input.until < HANG_UP_MS;
    // In a browser, who is in a call hears it. Titles from before may show the page of the last call.
    const { held, back } = rule.surface === "browser" ? output : use;
    return held && titlesAt > back && !isOther;
  }
  const isBrowser = rule.surface === "browser";
  // As long as a call holds a device before it is taken for one.
  const isBack = ({ held, back, until }: Hold) =>
    back >= hungUpAt && (held ? now : until) - back >= T_DEFAULT.holdMs;
  // Somebody listened beside another page, and does so again: later, that page may hold them.
  if (goneAt < hungUpAt && !devicesWentWithPage(family))
    return input.back >= hungUpAt && isBack(output) && (!isBrowser || input.back - hungUpAt < LOST_MS);
  // The page went with the call, and in a browser another one may hold the microphone at once. A call that has no page can't
  // be told from this one, and keeps its words.
  const isLate = output.back - hungUpAt >= ABSENCE_MS;
  const isNext = isBrowser || (isLate && devicesWentWithPage(family) && pageOf(family) !== null);
  // The preview of the next call holds the microphone alone.
  return !isNext && isBack(input) && isBack(output);
}
