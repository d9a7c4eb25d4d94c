import type { Clock, Timer } from "../base/clock.ts";
import type { CompiledApp } from "./compile-rules.ts";
import type { TitleState, WindowReport } from "./windows.ts";

/** One call of an application. */
export type CallEpisode = {
  /** It was offered, or is never to be: the same call is not offered twice. */
  prompted: boolean;
  /** Its automatic start failed: it is left alone until then. */
  failedUntil: number;
  /** Since when its window or page is known, and of which service it is: only then can it go. */
  seen?: { at: number; label: string };
  /** Since when microphone and window are gone; a microphone that comes back without the window changes nothing. */
  leftAt?: number | undefined;
  /** Somebody ended its recording at this moment. */
  endedAt?: number;
  /** The meeting's code. */
  key: string | null;
  /** What was said of it in the log, once each. */
  logged: Set<string>;
};

/** The microphone or the speaker. `since` outlasts a release that is shorter than a change of headset. */
export type Hold = { held: boolean; since: number | null; flap?: Timer | undefined };

/** Something that ends a call when it lasts. */
export type Mark = { since: number | null; timer?: Timer | undefined };

/** All that is known of one call application. It is made on first use and kept for the whole run. */
export type CallFamily = {
  id: string;
  rule: CompiledApp;
  /** The last word of each process. */
  procs: Map<number, { input: boolean; output: boolean }>;
  input: Hold;
  output: Hold;
  /** Both were let go. */
  quiet: Mark;
  /** No process is left. */
  quit: Mark;
  /** No window is left. */
  gone: Mark;
  /** The call's own signs are gone, its microphone and its window. */
  over: Mark;
  /** By process; 0 for the application as a whole. */
  wins: Map<number, WindowReport>;
  titles: string[];
  /** Empty until the first report. */
  titleState: TitleState | "";
  wake?: Timer | undefined;
  ep: CallEpisode | null;
  /** A process has reported since the evidence was last dropped. */
  fresh: boolean;
  /** Its evidence is that of a companion that is gone; the next one confirms it or not. */
  awaitSnap: boolean;
};

export const newEpisode = (key: string | null = null): CallEpisode => ({
  prompted: false,
  failedUntil: 0,
  key,
  logged: new Set(),
});

export const newFamily = (rule: CompiledApp): CallFamily => ({
  id: rule.id,
  rule,
  procs: new Map(),
  input: { held: false, since: null },
  output: { held: false, since: null },
  quiet: { since: null },
  quit: { since: null },
  gone: { since: null },
  over: { since: null },
  wins: new Map(),
  titles: [],
  titleState: "",
  ep: null,
  fresh: false,
  awaitSnap: false,
});

export const nameOf = ({ name, id }: CompiledApp): string => name ?? id;
export const shortOf = (rule: CompiledApp): string => rule.short ?? nameOf(rule);
export const isInUse = ({ input, output }: CallFamily): boolean => input.held || output.held;

/** A device that is let go for a moment, as for another headset, counts as held all the time. */
export function follow(
  clock: Clock,
  hold: Hold,
  held: boolean,
  { flapMs, released }: { flapMs: number; released(): void },
): void {
  if (hold.held === held) return;
  hold.held = held;
  if (held) {
    clock.clearTimeout(hold.flap);
    hold.flap = undefined;
    hold.since ??= clock.now();
  } else if (hold.since !== null && !hold.flap)
    hold.flap = clock.setTimeout(() => {
      hold.flap = undefined;
      hold.since = null;
      released();
    }, flapMs);
}

/** `run` comes after so long, unless the mark is taken back. */
export function mark(clock: Clock, what: Mark, ms?: number, run?: () => void): void {
  what.since ??= clock.now();
  if (ms === undefined || !run) return;
  what.timer = clock.setTimeout(() => {
    what.timer = undefined;
    run();
  }, ms);
}

export function unmark(clock: Clock, what: Mark): void {
  what.since = null;
  clock.clearTimeout(what.timer);
  what.timer = undefined;
}

export function forgetWindows(family: CallFamily): void {
  family.wins.clear();
  family.titles = [];
  family.titleState = "";
}

export function dropProcesses(clock: Clock, family: CallFamily): void {
  family.procs.clear();
  for (const hold of [family.input, family.output]) {
    clock.clearTimeout(hold.flap);
    Object.assign(hold, { held: false, since: null, flap: undefined });
  }
  clock.clearTimeout(family.wake);
  family.fresh = false;
}

/** Nothing that was reported of it counts any more. Its call is remembered: it may go on. */
export function dropFamily(clock: Clock, family: CallFamily): void {
  dropProcesses(clock, family);
  for (const what of [family.quiet, family.gone, family.quit, family.over]) unmark(clock, what);
  forgetWindows(family);
}
