import { isAnotherOpen, isOpenedAnew } from "./call-window.ts";
import { ABSENCE_MS, type CallEpisode, type CallFamily, isStillMeant, LATE_TITLE_MS } from "./family.ts";
import { devicesWentWithPage, type Facts, isTakenAnew } from "./follow-call.ts";
import { isSameCall } from "./same-call.ts";
import type { TitleMatch } from "./windows.ts";

/** A call may have the speaker for so long before its page is seen. */
const LATE_MS = 8_000;

/**
 * Whether a page tells at once that another call has taken the place of the known one. Else it may only be looked at, while
 * the known call goes on.
 */
export function isNextCall(family: CallFamily, page: TitleMatch, facts: Facts): boolean {
  const { ep } = family;
  if (!ep) return false;
  if ((ep.prompted && isOpenedAnew(family, page)) || isTakenAnew(family, facts)) return true;
  const isSame = isSameCall(ep, page);
  // Nobody was asked yet, and what seemed to be the call's window has closed while one is heard: it is in this one.
  const isLastClosed = !ep.prompted && ep.page?.own.length === 0;
  if (isLastClosed && isSame === false && family.output.held) return true;
  return isSame === undefined ? isLongOver(family, ep, facts) : !isSame && isJoined(family, ep, page, facts);
}

/**
 * Nobody can tell the two calls apart: a recording goes on, and a "No" holds, until the call was hung up for a while. End says
 * less: the next countdown asks.
 */
function isLongOver(family: CallFamily, ep: CallEpisode, { T, now }: Facts): boolean {
  const { hungUpAt, leftAt = now } = ep;
  if (hungUpAt === undefined && isStillMeant(family, ep)) return false;
  const isSoon = devicesWentWithPage(family);
  // A preview may hold the microphone: whoever is back in a call hears it.
  const backAt = family.output.held ? family.output.back : now;
  const awayMs = Math.max(backAt - (hungUpAt ?? now), now - leftAt);
  return awayMs >= (isSoon ? ABSENCE_MS : T.endQuietRecMs);
}

/** It is another call's page: whether somebody is in that call by now. */
function isJoined(family: CallFamily, ep: CallEpisode, page: TitleMatch, { now }: Facts): boolean {
  const { rule, input, output, use } = family;
  const { page: known, hungUpAt, endedAt, leftAt = now } = ep;
  if (hungUpAt !== undefined || (endedAt !== undefined && use.until > leftAt)) return true;
  const goneAt = known?.goneAt ?? now;
  // The known call was only listened to, and nobody was asked or they ended it: a microphone that was taken since is for this one.
  const isHeardOnly = !ep.prompted || (ep.endedAt !== undefined && input.until < (known?.seenAt ?? now));
  if (isHeardOnly && input.held && input.since >= goneAt - LATE_TITLE_MS) return true;
  const isBrowser = rule.surface === "browser";
  // A browser's page may only be looked at while the known call is heard, which had the speaker before its own page went.
  if (isBrowser && output.held && output.since < goneAt - LATE_MS) return false;
  if (ep.key && page.key) return true;
  // Outside a browser nobody leaves a call without letting go of a device, or joins one in a window that was there before.
  const isNew = known?.isOver === true && isAnotherOpen(family, known);
  return input.held && (isBrowser || isNew || known?.quietAt !== undefined);
}
