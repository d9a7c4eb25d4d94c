import { isBeginning } from "./call-window.ts";
import type { CallFamily } from "./family.ts";
import { isSameCall } from "./same-call.ts";
import { callsIn, nameIn, without } from "./window-names.ts";
import { matchTitle, type TitleMatch } from "./windows.ts";

/** One that has no window of its own by then is in one that was open before. */
const OWN_WINDOW_MS = 12_000;
/** People close a browser's page of the last call so soon after they have joined the next one. */
const LEFT_OPEN_MS = 120_000;

/**
 * The page of the call that is known, where it is in sight; else that of another one. Chats, channels and the page of the next
 * meeting have titles like a call's, too.
 */
export function pageOf(family: CallFamily): TitleMatch | null {
  const { titles, rule, ep, input } = family;
  const pages = titles.flatMap((title) => matchTitle([title], rule.titleRes) ?? []);
  const known = ep?.page;
  const since = without(pages, (known ?? family).beside, nameIn);
  if (!known) return since[0] ?? (ep?.isRest && !input.held ? null : pages[0]) ?? null;
  const isSame = (page: TitleMatch) => isSameCall(ep, page) !== false;
  const isLast = ({ title }: TitleMatch) => title === known.title;
  if (rule.surface === "browser") {
    // A page stays open when its call was left, and the next one's may be in another window.
    const next = ep.hungUpAt !== undefined ? since.find((page) => !isSame(page)) : undefined;
    if (next) return next;
  } else {
    const opened = isBeginning(family) ? pages.find(({ title }) => family.opened.includes(title)) : undefined;
    const own = pages.filter((page) => !known.isOver && known.own.includes(nameIn(page)));
    if (opened ?? own[0]) return opened ?? own.find(isLast) ?? own[0]!;
  }
  const own = since.find(isLast) ?? since.find(isSame) ?? since[0];
  return own ?? (isNextJoined(family) ? pages[0] : undefined) ?? null;
}

/** Nothing new was opened, and a device is held since the known call's window has closed: for one that was there before. */
function isNextJoined({ ep, rule, input, output, use, titlesAt }: CallFamily): boolean {
  const { goneAt, seenAt = 0, own = [], isOver = false } = ep?.page ?? {};
  if (goneAt === undefined || !use.held) return false;
  const isBrowser = rule.surface === "browser";
  // A page stays open for a while when its call was left, and the next one is heard by then.
  const isHeard = input.held && output.held && output.until > seenAt;
  if (isBrowser && isHeard && goneAt - output.back < LEFT_OPEN_MS) return true;
  const isClosed = isOver || own.length === 0;
  // Its window is seen to be closed a little later.
  if (use.back > Math.min(goneAt, ep?.hungUpAt ?? goneAt))
    return titlesAt - use.back > OWN_WINDOW_MS && (isClosed || isBrowser);
  return input.held && isClosed;
}

/** What stands there beside the page of the call that is joined now. */
export const pagesBeside = (family: CallFamily, page?: TitleMatch): string[] =>
  without(callsIn(family.titles, family), page ? [nameIn(page)] : []);
