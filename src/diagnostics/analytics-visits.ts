import type { Clock, Timer } from "../base/clock.ts";
import type { LogFields } from "../base/log.ts";
import { boundedCount, boundedMs, LIMITS, type UsageEvent } from "./analytics-events.ts";

type VisitsDeps = {
  clock: Clock;
  /** False while the person shares no usage: nothing is sent then. */
  send(event: UsageEvent, fields: LogFields): boolean;
  /** What the window would show; null while nothing is known. */
  screen(): string | null;
};

type Visit = { screen: string; from: string | null; at: number; n: number };
type Session = {
  /** Time on screen, and since when it grows; null while the window is hidden. */
  seenMs: number;
  since: number | null;
  visits: number;
  screens: number;
  taps: number;
  /** What counts once in a session, and has been counted. */
  counted: Set<string>;
};

/**
 * Which screens are looked at, and for how long. A session begins when the window comes on screen and ends a minute
 * after it has left.
 */
export function createVisits({ clock, send, screen }: VisitsDeps) {
  let isVisible = false;
  let visit: Visit | null = null;
  let lastScreen: string | null = null;
  let session: Session | null = null;
  let idle: Timer | undefined;

  function leave(): void {
    if (!visit) return;
    const { at, ...left } = visit;
    visit = null;
    lastScreen = left.screen;
    const ms = boundedMs(clock.now() - at, LIMITS.screen_ms_max);
    if (send("ui.screen", { ...left, ms }) && session) session.screens++;
  }

  /** Follows what is on screen now. */
  function sync(): void {
    const now = isVisible ? screen() : null;
    if (now === (visit?.screen ?? null)) return;
    leave();
    if (!now) return;
    const at = clock.now();
    session ??= { seenMs: 0, since: at, visits: 0, screens: 0, taps: 0, counted: new Set() };
    session.since ??= at;
    session.visits++;
    visit = { screen: now, from: lastScreen, at, n: boundedCount(session.visits) };
  }

  function pause(): void {
    if (!session || session.since === null) return;
    session.seenMs += clock.now() - session.since;
    session.since = null;
  }

  /** Nothing of what was on screen is told. */
  function discard(): void {
    clock.clearTimeout(idle);
    visit = null;
    lastScreen = null;
    session = null;
  }

  function close(): void {
    pause();
    const ended = session;
    discard();
    if (!ended) return;
    const { seenMs, screens, taps } = ended;
    if (seenMs <= 0 && !screens && !taps) return;
    send("usage.session", {
      ms: boundedMs(seenMs, LIMITS.session_ms_max),
      screens: boundedCount(screens),
      taps: boundedCount(taps),
    });
  }

  function setVisible(on: boolean): void {
    if (on === isVisible) return;
    isVisible = on;
    clock.clearTimeout(idle);
    sync();
    if (on) return;
    pause();
    if (session) idle = clock.setTimeout(close, LIMITS.session_idle_ms);
  }

  return {
    isVisible: () => isVisible,
    setVisible,
    sync,
    discard,
    /** Begins anew with what is on screen. */
    restart(): void {
      discard();
      sync();
    },
    quit(): void {
      isVisible = false;
      leave();
      close();
    },
    /** The screen that something happens on, whether or not it is looked at. */
    screen: () => visit?.screen ?? screen(),
    visitNumber: () => visit?.n ?? 0,
    tapped(): void {
      if (session) session.taps++;
    },
    /** True the first time in a session, and always without one. */
    isFirst(what: string): boolean {
      if (session?.counted.has(what)) return false;
      session?.counted.add(what);
      return true;
    },
  };
}
