import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import { token } from "../base/token.ts";
import { LONGEST_PIECE_S, type MeetingRecord } from "../record/index.ts";
import { AFTER_MARGIN_S, markAfterCall } from "./after-call.ts";
import type { CallRules } from "./call-rules.ts";
import { type CompiledApp, compileRules, ruleFor } from "./compile-rules.ts";
import { createEndEvents, type EmitEvent } from "./end-events.ts";
import { endSignalOf, lastSpeechEnd, QUICK_REASON, reasonToken } from "./end-signal.ts";
import { lastSecondOf } from "./last-second.ts";
import { isWindowGone, type Moment, type Observed, secondIn, unknown } from "./observed-call.ts";
import { readWindows } from "./windows.ts";

export type CallEndOptions = {
  /** As the file has them: the patience of a recording doesn't count here. */
  rules: CallRules;
  clock: Clock;
  emit: EmitEvent;
  meeting(): MeetingRecord | null;
  stop(reason: string): unknown;
  /** How long microphone and window must both be gone; 0: this observer ends no meeting. */
  quickMs?: number;
  /** The applications whose calls end this way. */
  families?: readonly string[];
  maxEvents?: number;
};

const QUICK_MS_DEFAULT = 10_000;
const QUICK_FAMILIES = ["com.microsoft.teams2"];
/** Titles are asked every three seconds: one that comes this little early has waited long enough. */
const POLL_SLACK_MS = 500;
const REVERT_WINDOW_MS = 120_000;

type QuickEnd = {
  family: string;
  at: number;
  id: string;
  serverId: string | undefined;
  reverted: boolean;
};

/** The wait from the environment: held between 2 and 60 seconds, and 0 for what says that there is none. */
export function quickMsFromEnv({ QUORVEL_CALL_FAST_END_MS: given }: NodeJS.ProcessEnv): number {
  if (!given) return QUICK_MS_DEFAULT;
  const ms = Math.round(Number(given));
  return ms > 0 ? Math.min(60_000, Math.max(2000, ms)) : 0;
}

/**
 * Ends a call's recording seconds after the call: the application has let go of the microphone and its call window is
 * gone, and nobody speaks. Each of these alone also happens during a call. It reads the companion's lines beside the
 * call watch, and tells for every meeting by which signal it ended.
 */
export function createCallEnd({
  rules,
  clock,
  emit: report,
  meeting: current,
  stop: stopMeeting,
  quickMs = QUICK_MS_DEFAULT,
  families: quickFamilies = QUICK_FAMILIES,
  maxEvents,
}: CallEndOptions) {
  const compiled = compileRules(rules);
  const families = new Map<string, Observed>();
  const emit: EmitEvent = (...event) => void attempt(() => report(...event));
  const tell = createEndEvents(emit, maxEvents);
  let last: QuickEnd | null = null;

  const recording = () => {
    const meeting = current();
    return meeting?.status === "recording" ? meeting : null;
  };
  const secondOf = (meeting: MeetingRecord) => tenths(Math.max(0, meeting.elapsed || 0));
  const isQuick = ({ id }: Observed) => quickMs > 0 && quickFamilies.includes(id);

  function ruleOf(bundle: unknown): CompiledApp | undefined {
    const rule = typeof bundle === "string" ? ruleFor(compiled, bundle) : undefined;
    return rule?.policy === "never" ? undefined : rule;
  }
  function familyOf({ id }: CompiledApp): Observed {
    const known = families.get(id);
    if (known) return known;
    const family = unknown(id);
    families.set(id, family);
    return family;
  }
  /** The application for whose call the meeting records; none when somebody started it by hand. */
  const detectedFor = ({ detect }: MeetingRecord): Observed | undefined =>
    detect?.auto ? families.get(String(detect.bundle ?? detect.source?.bundle)) : undefined;
  const factsOf = (family: Observed, meeting: MeetingRecord) => ({
    app: token(family.id),
    atS: secondOf(meeting),
  });

  function heardAudio(family: Observed): void {
    const now = clock.now();
    const meeting = recording();
    const processes = [...family.procs.values()];
    const mic = processes.some(({ input }) => input);
    const spk = processes.some(({ output }) => output);
    const isBack = mic && family.mic === false;
    const changed = mic !== family.mic || spk !== family.spk;
    const moment: Moment = {
      at: now,
      ...(meeting && { meeting: { id: meeting.id, second: secondOf(meeting) } }),
    };
    if ((mic && !family.mic) || (spk && !family.mic && !family.spk)) family.began = moment;
    if (mic || spk) family.back ??= moment;
    else if (changed) {
      family.letGo = moment;
      family.back = null;
    }
    if (mic !== family.mic) {
      family.mic = mic;
      family.micOff = mic ? null : moment;
      family.voiceHeld = false;
      clock.clearTimeout(family.quickTimer);
      if (!mic && isQuick(family)) family.quickTimer = clock.setTimeout(() => tryEnd(family), quickMs);
    }
    if (spk !== family.spk) {
      family.spk = spk;
      family.spkOffAt = spk ? null : now;
    }
    if (changed && meeting)
      tell("meeting.call_audio", meeting, {
        ...factsOf(family, meeting),
        callMic: mic ? "held" : "released",
        callSpk: spk ? "held" : "released",
        rec: detectedFor(meeting) === family,
      });
    if (isBack && !meeting && last?.family === family.id) tellReverted(last);
  }

  /** The end was false, or the next call was joined from the application's own last screen. */
  function tellReverted(ended: QuickEnd): void {
    const { family, serverId } = ended;
    const sinceMs = clock.now() - ended.at;
    if (sinceMs > REVERT_WINDOW_MS || ended.reverted) return;
    ended.reverted = true;
    const facts = { app: token(family), afterS: tenths(sinceMs / 1000), ...(serverId && { serverId }) };
    emit("meeting.end_reverted", facts, "warn");
  }

  function heardWindows(line: Record<string, unknown>, { titleRes }: CompiledApp, family: Observed): void {
    const { state, titles } = readWindows(line) ?? { state: "unreadable", titles: [] };
    const wins = state === "ok" ? titles.length : 0;
    const calls =
      state === "ok" ? titles.filter((title) => titleRes.some(({ re }) => title.search(re) >= 0)).length : 0;
    const code = state !== "ok" ? state : calls > 0 ? "call" : "not";
    const now = clock.now();
    const { windows: before } = family;
    if (code !== before?.code || wins !== before.wins || calls !== before.calls) {
      family.windows = { code, wins, calls };
      if (code === "call") family.hadCall = true;
      if (!isWindowGone(family)) {
        family.winGoneAt = null;
        family.winSure = false;
      } else family.winGoneAt ??= now;
      const meeting = recording();
      if (meeting)
        tell("meeting.call_title", meeting, {
          ...factsOf(family, meeting),
          titleCode: code,
          wins,
          rec: detectedFor(meeting) === family,
        });
    }
    if (family.winGoneAt !== null && now - family.winGoneAt >= quickMs - POLL_SLACK_MS) family.winSure = true;
    tryEnd(family);
  }

  /** Whichever comes last, the released microphone or the missing window, ends the meeting. */
  function tryEnd(family: Observed): void {
    const now = clock.now();
    const { micOff, winGoneAt, winSure, windows } = family;
    if (!isQuick(family) || !micOff || !winSure || winGoneAt === null) return;
    const afterMs = now - micOff.at;
    if (afterMs < quickMs - POLL_SLACK_MS) return;
    const meeting = recording();
    if (!meeting || meeting.paused || detectedFor(meeting) !== family) return;
    const from = Math.max(
      (secondIn(meeting, micOff) ?? 0) + AFTER_MARGIN_S,
      secondOf(meeting) - quickMs / 1000 - LONGEST_PIECE_S,
    );
    // The first piece since the release may still be growing.
    const quietS = meeting.mic?.quietS ?? Number.POSITIVE_INFINITY;
    const isGrowing = afterMs < LONGEST_PIECE_S * 1100 && quietS < afterMs / 1000 - AFTER_MARGIN_S;
    if (
      isGrowing ||
      meeting.segments.some((piece) => piece && !piece.pause && piece.t0 + piece.dur >= from)
    ) {
      // The others talk on, whatever a shared screen has made of the window's title.
      if (!family.voiceHeld)
        tell("meeting.end_held", meeting, {
          ...factsOf(family, meeting),
          why: "voice",
          afterS: tenths(afterMs / 1000),
        });
      family.voiceHeld = true;
      return;
    }
    clock.clearTimeout(family.quickTimer);
    const { id, server } = meeting;
    last = { family: family.id, at: now, id, serverId: server?.id, reverted: false };
    const seconds = Math.round(afterMs / 1000);
    tell("meeting.end_quick", meeting, {
      ...factsOf(family, meeting),
      afterS: seconds,
      winS: tenths((now - winGoneAt) / 1000),
      callSpk: family.spk ? "held" : "released",
      titleCode: windows?.code,
    });
    attempt(() => stopMeeting(`${QUICK_REASON} ${seconds}s`));
  }

  function hear(line: Record<string, unknown>): void {
    const { t, pid, bundle } = line;
    const isProcess = typeof pid === "number" && Number.isFinite(pid);
    const rule = ruleOf(bundle);
    if (t === "hello") {
      for (const family of families.values()) {
        clock.clearTimeout(family.quickTimer);
        const { id, windows, hadCall, winGoneAt, winSure } = family;
        Object.assign(family, unknown(id), { windows, hadCall, winGoneAt, winSure });
      }
    } else if (t === "audio" && isProcess && rule) {
      const family = familyOf(rule);
      family.procs.set(pid, { input: line.input === true, output: line.output === true });
      heardAudio(family);
    } else if (isProcess && (t === "exit" || (t === "proc" && line.state === "exit"))) {
      const family = [...families.values()].find(({ procs }) => procs.has(pid));
      if (!family) return;
      family.procs.delete(pid);
      heardAudio(family);
    } else if (t === "win" && rule) heardWindows(line, rule, familyOf(rule));
  }

  function endSignal(meeting: MeetingRecord, reason: string) {
    const code = reasonToken(reason);
    const family = detectedFor(meeting);
    const second = secondOf(meeting);
    const isOwn = reason.startsWith(QUICK_REASON) || (last?.id === meeting.id && last.at === clock.now());
    const signal = isOwn ? "mic_window" : endSignalOf(reason);
    const offS = ["call_ended", "app_quit"].includes(code) ? secondIn(meeting, family?.micOff) : null;
    const spoke = lastSpeechEnd(meeting, offS ?? undefined);
    const end = isOwn ? "quick" : code === "new_call" ? "next" : code === "call_ended" ? "late" : undefined;
    const facts = { now: clock.now(), second, family, families: families.values() };
    const overS = end ? lastSecondOf(meeting, end, facts) : null;
    const { marked, withText } =
      overS === null ? { marked: 0, withText: 0 } : markAfterCall(meeting, overS, signal);
    const since = (at: number | null | undefined) =>
      typeof at === "number" ? tenths((clock.now() - at) / 1000) : -1;
    tell("meeting.end_signal", meeting, {
      app: family ? token(family.id) : "none",
      reason: code,
      signal,
      elapsed: Math.round(second),
      speechGapS: spoke === null ? -1 : tenths(Math.max(0, second - spoke)),
      micOffS: since(family?.micOff?.at),
      spkOffS: since(family?.spkOffAt),
      ...(offS !== null && { offS }),
      ...(family?.windows && { titleCode: family.windows.code }),
      trailing: marked,
      trailingText: withText,
      quickMs,
    });
    return { signal, offS, marked, withText };
  }

  return {
    /** One line of the companion, as text or already parsed. Never throws. */
    onLine(line: unknown): void {
      attempt(() => {
        const said: unknown = typeof line === "string" ? JSON.parse(line) : line;
        if (isRecord(said)) hear(said);
      });
    },
    /** Every stop of a recording passes here first. */
    beforeStop: (meeting: MeetingRecord | null, reason: string) =>
      (meeting && attempt(() => endSignal(meeting, reason))) ?? null,
    stop(): void {
      for (const { quickTimer } of families.values()) clock.clearTimeout(quickTimer);
    },
  };
}

const tenths = (value: number): number => Math.round(value * 10) / 10;
