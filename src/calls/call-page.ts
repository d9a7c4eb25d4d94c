import { T_DEFAULT } from "./call-rules.ts";
import { isBeginning } from "./call-window.ts";
import { ABSENCE_MS, type CallFamily, type CallPage } from "./family.ts";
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
  const since = without(pages, known?.beside ?? family.openBefore, nameIn);
  if (!known) return since[0] ?? (ep?.isRest && !input.held ? null : pages[0]) ?? null;
  const isBrowser = rule.surface === "browser";
  const isSame = (page: TitleMatch) => isSameCall(ep, page) !== false;
  const own = isBrowser ? undefined : ownWindow(family, known, pages);
  // A browser's page stays open when its call was left, and the next one's may be in another window.
  const isLeftOpen = isBrowser && ep.hungUpAt !== undefined;
  const next = isLeftOpen ? (isPreviewed(family) ? pages : since).find((page) => !isSame(page)) : undefined;
  const likely = since.find(({ title }) => title === known.title) ?? since.find(isSame) ?? since[0];
  return own ?? next ?? likely ?? (isNextJoined(family) ? pages[0] : undefined) ?? null;
}

/**
 * The microphone was taken alone, as before a call: a lost connection brings the speaker back with it, and a page that is loaded
 * again takes both sooner.
 */
const isPreviewed = ({ ep, input, output, titlesAt }: CallFamily): boolean =>
  input.held &&
  input.back - (ep?.hungUpAt ?? input.back) > ABSENCE_MS &&
  (output.held ? output.back : titlesAt) - input.back > T_DEFAULT.flapMs;

/** The window that the call has in its application: as long as it begins, the one that was opened just now. */
function ownWindow(family: CallFamily, known: CallPage, pages: TitleMatch[]): TitleMatch | undefined {
  const opened = isBeginning(family) ? pages.find(({ title }) => family.opened.includes(title)) : undefined;
  const own = pages.filter((page) => known.own.includes(nameIn(page)));
  return opened ?? own.find(({ title }) => title === known.title) ?? own[0];
}

/** Nothing new has come since the known call's page went, and a device is held: for a page that was there before. */
function isNextJoined({ ep, rule, input, output, use, titlesAt }: CallFamily): boolean {
  if (ep?.page?.goneAt === undefined || !use.held) return false;
  const { goneAt, seenAt, own, isOver } = ep.page;
  // Its window is seen to be closed a little later.
  const isTakenSince = use.back > Math.min(goneAt, ep.hungUpAt ?? goneAt);
  const isWithoutOwn = titlesAt - use.back > OWN_WINDOW_MS;
  if (rule.surface !== "browser")
    return own.length === 0 && (isTakenSince || !ep.prompted ? isWithoutOwn : isOver && input.held);
  // A page stays open for a while when its call was left, and the next one is heard by then.
  const isHeard = input.held && output.held && Math.min(output.until, output.since) > seenAt;
  return (isHeard && goneAt - output.since < LEFT_OPEN_MS) || (isTakenSince && isWithoutOwn);
}

/** What stands there beside the page of the call that is joined now. */
export const pagesBeside = (family: CallFamily, page?: TitleMatch): string[] =>
  without(callsIn(family.titles, family), page ? [nameIn(page)] : []);
