import { T_DEFAULT } from "./call-rules.ts";
import {
  ABSENCE_MS,
  type CallEpisode,
  type CallFamily,
  type CallPage,
  type Hold,
  isHeldFor,
  RING_MS,
  type WindowClosed,
} from "./family.ts";
import { callsIn, nameIn, without } from "./window-names.ts";
import { type TitleMatch, windowName } from "./windows.ts";

/** A call's window is seen so soon after its devices. */
const LATE_WINDOW_MS = 7_000;
/** Whoever leaves a call loses its page this soon before or after its microphone. Who changes it takes less time. */
export const LEAVE_MS = 5_000;

/**
 * Follows the window that a call has in its application, from one report to the next: it may be renamed, and closes when the
 * call is left. A browser's window outlives its calls, and has the title of the page that is looked at.
 */
export function noteWindows(family: CallFamily, before: string[], now: number): void {
  const { titles, rule, ep } = family;
  const [closed, opened] = [without(before, titles), without(titles, before)];
  // Before the first report nobody knows which were there.
  family.opened = before.length > 0 ? opened : [];
  const page = ep?.page;
  if (rule.surface === "browser" || !page) return;
  if (page.isOver && goesOn(family, page, now)) takeBack(ep, page);
  if (page.isOver) return;
  followNames(family, page, { closed, opened, now });
  if (!page.closed || !isCallLeft(family, page.closed)) return;
  page.isOver = true;
  page.goneAt = page.closed.at;
  page.own = [];
  delete page.closed;
  // What has just come may be the next call's.
  page.beside = callsIn(without(titles, opened), family);
  family.openBefore = page.beside;
  // What seemed to be joined beside it was this call.
  delete ep.next;
}

type Change = { closed: string[]; opened: string[]; now: number };

/** In a call, a window that has come instead of its own is the same by a new name; else its own has closed. */
function followNames({ titles, use }: CallFamily, page: CallPage, { closed, opened, now }: Change): void {
  const isRenaming = use.held && now - use.until > LEAVE_MS && opened.length >= closed.length;
  const newNames = isRenaming ? opened.map(windowName) : [];
  for (const name of closed.map(windowName)) {
    if (!page.own.includes(name)) continue;
    // A chat may have the same name: nobody can tell which of the two is still there.
    const hasTwin = titles.some((title) => windowName(title) === name);
    const newName = hasTwin ? undefined : newNames.shift();
    if (!hasTwin) page.own = page.own.flatMap((own) => (own === name ? (newName ?? []) : own));
    if (newName === undefined) page.closed = { at: now, isSure: !hasTwin && name === nameIn(page) };
  }
  // It was hidden for a while, as by a shared screen.
  const shown = opened.map(windowName).filter((name) => page.names.some(({ title }) => title === name));
  page.own = [...new Set([...page.own, ...shown])];
}

/** Its window closed as the call let go of a device, which the next call may take again at once. */
function isCallLeft({ input, output, freeAt }: CallFamily, { at, isSure }: WindowClosed): boolean {
  if (freeAt !== undefined && at >= freeAt) return true;
  // A last screen may keep the speaker; but whoever only mutes may also close a chat.
  return isClosedOnRelease(at, output.until) || (isSure && isClosedOnRelease(at, input.until));
}

/** Whether there is a window like a call's that wasn't there when the call's own closed. */
export const isAnotherOpen = (family: CallFamily, { beside }: CallPage): boolean =>
  without(callsIn(family.titles, family), beside).length > 0;

/** They had only muted, and it was a chat that closed: they speak again, without another window. */
const goesOn = (family: CallFamily, page: CallPage, now: number): boolean =>
  family.output.held &&
  family.output.back < (page.goneAt ?? now) &&
  isHeldFor(family.input, LATE_WINDOW_MS, now) &&
  !isAnotherOpen(family, page);

/** The call's window is one of those that are still there: once one of them is seen, it is in sight again. */
function takeBack(ep: CallEpisode, page: CallPage): void {
  page.isOver = false;
  page.own = page.beside;
  ep.leftAt = undefined;
}

/** A window that closes as a device is let go. It may have stood there until just before it was asked for. */
export const isClosedOnRelease = (closedAt: number, until: number): boolean =>
  closedAt - until > -LEAVE_MS && closedAt - until < LEAVE_MS + T_DEFAULT.titlePollMs;

/**
 * Whether devices were taken just now, as for a call that begins: its window comes a little later, and until then a chat may
 * pass for it. A microphone that is taken beside the speaker may be the next call's, while the last one's last screen is open,
 * or somebody unmutes. So after a No it counts only where it answers a ring; after End it always does, since the countdown asks.
 */
export function isBeginning({ ep, input, use, titlesAt }: CallFamily): boolean {
  const isNew = !ep?.prompted;
  const isAfterGap = ({ back, until }: Hold) => isNew || back - until >= ABSENCE_MS;
  const isRinging = use.back > (ep?.page?.seenAt ?? 0) && input.back - use.back < RING_MS;
  const isAnswered = isRinging && input.until <= use.until && isAfterGap(use);
  const devices = isNew || isAnswered || ep.endedAt !== undefined ? [use, input] : [use];
  return devices.some((device) => titlesAt - device.back < LATE_WINDOW_MS && isAfterGap(device));
}

/** It was opened as the devices were taken again, and the last call's window is still there by its name: another call's. */
export const isOpenedAnew = (family: CallFamily, { title, nameless }: TitleMatch): boolean => {
  const { rule, ep, titles, opened } = family;
  if (rule.surface === "browser" || nameless || !ep?.page) return false;
  const isLastOpen = titles.includes(ep.page.title) && ep.page.title !== title;
  // The call's own comes back under its name when a shared screen has hidden it.
  const isOther = ep.endedAt !== undefined || !ep.page.names.some((one) => one.title === windowName(title));
  return isLastOpen && isOther && opened.includes(title) && isBeginning(family);
};
