import type { Clock, Timer } from "../base/clock.ts";
import type { CalendarEvent } from "../record/index.ts";
import type { DetectedCall } from "./call-recorder.ts";
import type { CallTimings } from "./call-rules.ts";
import type { CompiledApp } from "./compile-rules.ts";
import type { CallCountdown } from "./countdown.ts";
import type { WriteDetectLog } from "./detect-log.ts";
import { type CallFamily, type Hold, newEpisode, shortOf } from "./family.ts";
import type { CallHelperCommand } from "./protocol.ts";
import { isDenied, matchTitle } from "./windows.ts";

type CandidatesDeps = {
  T: CallTimings;
  clock: Clock;
  log: WriteDetectLog;
  families: ReadonlyMap<string, CallFamily>;
  /** Since when the input device is in use, where the companion can't say by whom; else undefined. */
  deviceSince(): number | null | undefined;
  /** Detection has started, is on and isn't paused. */
  isLooking(): boolean;
  isNever(rule: CompiledApp): boolean;
  denyKeywords(): unknown;
  meetingActive(): boolean;
  calls: Pick<CallCountdown, "begin" | "stop" | "takeOver" | "offered" | "recorded" | "checkManual">;
  helper: { isRunning(): boolean; send(command: CallHelperCommand): void };
  nextRequest(): number;
};

const CALENDAR_ASK_MS = 60_000;
const AROUND_MS = 900_000;
/** Who joins a call so soon after pressing Record means to record it. */
const FIRST_MINUTES_MS = 180_000;
/** People join a little early. */
const EARLY_MS = 60_000;

/** Decides when what is known of an application is a call, and then offers it. */
export function createCandidates({ T, clock, log, families, calls, helper, ...deps }: CandidatesDeps) {
  let events: (CalendarEvent & { start: number; end: number })[] = [];
  let askedAt = Number.NEGATIVE_INFINITY;
  let deviceWake: Timer | undefined;

  const lasts = ({ held, since }: Hold, ms: number) => held && since !== null && clock.now() - since >= ms;

  function inProgress(): CalendarEvent | undefined {
    const now = clock.now();
    return events.find(
      ({ start, end, onlineUrl, onlineUrlHost, declined, allDay }) =>
        start <= now + EARLY_MS && now <= end && Boolean(onlineUrlHost || onlineUrl) && !declined && !allDay,
    );
  }

  function askCalendar(): void {
    const now = clock.now();
    if (!helper.isRunning() || now - askedAt < CALENDAR_ASK_MS) return;
    askedAt = now;
    helper.send({ cmd: "calendar", req: deps.nextRequest(), from: now - AROUND_MS, to: now + AROUND_MS });
  }

  /** The others are heard in a call whose microphone was let go. */
  const isMuted = ({ output, titles, rule }: CallFamily) =>
    lasts(output, T.holdMs) && matchTitle(titles, rule.titleRes) !== null;

  type Found = Pick<DetectedCall, "title" | "listenOnly">;

  /** The call that the evidence of this moment makes, or what is still missing. */
  function callOf(family: CallFamily): Found | "no title" | "no event" | null {
    const { rule, input, output } = family;
    const title = matchTitle(family.titles, rule.titleRes);
    if (lasts(input, T.holdMs)) {
      if (title || (rule.outputConfirms && lasts(output, T.holdMs))) return { title, listenOnly: false };
      return family.titleState === "" ? null : "no title";
    }
    if (!rule.listenOnly || input.held || !title || !lasts(output, T.listenOnlyMs)) return null;
    return inProgress() ? { title, listenOnly: true } : "no event";
  }

  function ignore(family: CallFamily, once: string, why: string, facts: Record<string, unknown> = {}): void {
    if (family.ep?.logged.has(once)) return;
    family.ep?.logged.add(once);
    log({
      ev: "candidate",
      bundle: family.id,
      decision: "ignored",
      ...facts,
      msg: `candidate ignored: ${why}`,
    });
  }

  function evaluate(family: CallFamily): void {
    const { ep, rule, input, titles } = family;
    if (!deps.isLooking() || deps.isNever(rule)) return;
    if (!ep || ep.prompted || clock.now() < ep.failedUntil) return;
    const found = callOf(family);
    if (found === "no event") askCalendar();
    else if (found === "no title") {
      const seconds = Math.floor((clock.now() - input.since!) / 1000);
      const unreadable = family.titleState === "unreadable" ? " (titles unreadable)" : "";
      ignore(family, "notcall", `${shortOf(rule)} mic ${seconds}s, no call title${unreadable}`, {
        input_s: seconds,
        title_match: false,
      });
    }
    if (!found || typeof found === "string") return;
    if (isDenied(titles, deps.denyKeywords())) {
      ep.prompted = true;
      log({
        ev: "candidate",
        bundle: family.id,
        decision: "skipped",
        msg: "candidate skipped: title contains a deny keyword",
      });
      return;
    }
    if (hasRoom(family)) calls.begin({ family, ep, ...found });
  }

  /** Both devices, or microphone and window, are gone for longer than a change of headset takes. */
  const seemsOver = ({ quiet, over }: CallFamily) =>
    [quiet, over].some(({ since }) => since !== null && clock.now() - since >= T.flapMs);

  /** One countdown or recording at a time; but a call that seems to be over gives way to a new one. */
  function hasRoom(family: CallFamily): boolean {
    const recorded = calls.recorded();
    if (calls.offered()) ignore(family, "busy", "another countdown is open");
    else if (recorded && (recorded === family || !seemsOver(recorded)))
      ignore(family, "busy", "a call is already being recorded");
    else {
      if (recorded) {
        calls.stop("new-call");
        // A shared screen may have renamed its window: should it go on, it is offered again.
        recorded.ep = newEpisode();
      }
      if (!deps.meetingActive()) return true;
      if (!calls.takeOver(family)) ignore(family, "busy", "a recording is already running");
    }
    return false;
  }

  const isCallOnDevice = (family: CallFamily) =>
    matchTitle(family.titles, family.rule.titleRes) !== null && inProgress() !== undefined;

  /** For a companion that can only say that the input device is in use: title and calendar must agree. */
  function evaluateDevice(): void {
    const since = deps.deviceSince() ?? null;
    if (since === null || calls.offered() || calls.recorded() || !deps.isLooking()) return;
    const age = clock.now() - since;
    if (age < T.holdMs) {
      clock.clearTimeout(deviceWake);
      deviceWake = clock.setTimeout(evaluateDevice, T.holdMs - age);
      return;
    }
    for (const family of families.values()) {
      if (deps.isNever(family.rule) || !isCallOnDevice(family)) continue;
      family.ep ??= newEpisode();
      if (family.ep.prompted || deps.meetingActive()) continue;
      if (isDenied(family.titles, deps.denyKeywords())) continue;
      const title = matchTitle(family.titles, family.rule.titleRes);
      calls.begin({ family, ep: family.ep, title, listenOnly: false });
      return;
    }
    askCalendar();
  }

  /** A hold is judged at the very moment at which it is long enough. */
  function armWake(family: CallFamily): void {
    const { input, output } = family;
    const now = clock.now();
    clock.clearTimeout(family.wake);
    const next = [
      ...(input.held && input.since !== null ? [input.since + T.holdMs] : []),
      ...(output.held && output.since !== null
        ? [output.since + T.holdMs, output.since + T.listenOnlyMs]
        : []),
    ].filter((at) => at > now);
    family.wake =
      next.length > 0 ? clock.setTimeout(() => refresh(family), Math.min(...next) - now) : undefined;
  }

  function refresh(family: CallFamily): void {
    calls.checkManual();
    evaluate(family);
    armWake(family);
  }

  function refreshAll(device = false): void {
    for (const family of families.values()) refresh(family);
    if (device) evaluateDevice();
  }

  return {
    refresh,
    refreshAll,
    inProgress,
    events: () => events,
    hearCalendar({ state, events: given }: Record<string, unknown>): void {
      if (state === "denied" || state === "error") {
        log({ ev: "calendar", msg: `calendar unavailable: ${state}` });
        return;
      }
      const list = (Array.isArray(given) ? given : []) as typeof events;
      events = list.filter((event) => typeof event?.start === "number" && typeof event.end === "number");
      refreshAll(true);
    },
    /**
     * Whoever ends a recording by hand means its call, too: that isn't offered again. One that was joined in the middle
     * of the recording is another.
     */
    settleCandidates(recordedSince: number): void {
      for (const family of families.values()) {
        const since = family.ep?.seen?.at ?? family.input.since ?? 0;
        if (since > recordedSince + FIRST_MINUTES_MS) continue;
        const found = callOf(family);
        const isCall = found !== null && typeof found !== "string";
        const onDevice = Boolean(deps.deviceSince()) && isCallOnDevice(family);
        if (!isCall && !onDevice && !isMuted(family)) continue;
        family.ep ??= newEpisode();
        family.ep.prompted = true;
        family.ep.endedAt = clock.now();
      }
    },
    stop: (): void => clock.clearTimeout(deviceWake),
  };
}
