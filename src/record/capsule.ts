import { capsuleWords } from "../words/capsule.ts";
import type { Language } from "../words/language.ts";
import { copyFor, relaunchLine, timeOf } from "../words/safeguards.ts";
import type { MeetingRecord } from "./meeting-record.ts";
import type { Segment } from "./piece.ts";
import { mmss, piecesOf } from "./transcript.ts";

/** A meeting that an earlier run left unfinished: offered to the person, or being finished. */
export type RecoveryRow = {
  id: string;
  title: string;
  elapsed: number;
  phase: "offer" | "finishing";
  /** The interruption is recent enough for the recording to go on. */
  resumable: boolean;
  /** Pieces without text yet, of all pieces. */
  pending: number;
  total: number;
  startedAt?: number;
  /** The recorded second at which the microphone had stopped. */
  stoppedAt?: number;
};

/**
 * All that the capsule shows, in the window's language. It stands at the foot of the app window's screens, for the meeting
 * that is being recorded or finished, or that waits for an answer after an interruption.
 */
export type CapsuleState = {
  state: "recording" | "paused" | "finishing" | "recovered";
  meetingId: string;
  title: string;
  elapsed: number;
  time: string;
  label: string;
  sub: string;
  /** Present when a press opens the meeting. */
  open: { label: string } | null;
  toggle: { action: "record:pause" | "record:resume"; label: string } | null;
  actions: CapsuleAction[];
  /** From 0 to 1; null while nobody can tell. */
  progress: number | null;
  motion: boolean;
  /** The microphone is lost. */
  stopped: boolean;
  ids: typeof IDS;
};

export type CapsuleAction = {
  key: "continue" | "end";
  action: "active:continue" | "active:end";
  payload: { id: string };
  label: string;
};

const IDS = {
  capsule: "activeMeeting.capsule",
  toggle: "activeMeeting.toggle",
  continue: "activeMeeting.continue",
  end: "activeMeeting.end",
} as const;

/** The pieces that hold sound: pauses are kept among them, but nobody waits for their text. */
export function audioPieces(meeting: Pick<MeetingRecord, "segments">): Segment[] {
  return piecesOf(meeting).filter((piece) => !piece.pause);
}

/** How many pieces are still without text, of how many. */
export function pieceProgress(meeting: Pick<MeetingRecord, "segments">): { pending: number; total: number } {
  const pieces = audioPieces(meeting);
  return { pending: pieces.filter((piece) => piece.status !== "done").length, total: pieces.length };
}

/** One meeting only: the current one first, then one being finished, then the newest that waits for an answer. */
export function capsuleState({
  cur,
  recovered,
  lang,
}: {
  cur: MeetingRecord | null;
  recovered: readonly RecoveryRow[];
  lang?: Language;
}): CapsuleState | null {
  if (cur?.status === "recording") return recordingState(cur, lang);
  if (cur?.status === "transcribing" || cur?.status === "summarizing")
    return finishingState({ ...cur, ...pieceProgress(cur) }, lang);
  const finishing = recovered.find((row) => row.phase === "finishing");
  if (finishing) return finishingState(finishing, lang);
  const offer = recovered.find((row) => row.phase === "offer");
  return offer ? offerState(offer, lang) : null;
}

/** The tray's line while a meeting records. */
export function trayLine(meeting: Pick<MeetingRecord, "elapsed" | "paused">, lang?: Language): string {
  const { paused, trayRecording } = capsuleWords(lang);
  const time = clockOf(meeting.elapsed);
  return meeting.paused ? `${paused} · ${time}` : trayRecording(time);
}

function recordingState(meeting: MeetingRecord, lang: Language | undefined): CapsuleState {
  const words = capsuleWords(lang);
  const open = { label: words.open };
  const resume = { action: "record:resume", label: words.resume } as const;
  if (meeting.paused) return capsule(meeting, { state: "paused", label: words.paused, open, toggle: resume });
  if (meeting.audioStopped?.red) {
    const label = copyFor(lang).stoppedTitle;
    return capsule(meeting, { state: "recording", label, stopped: true, open, toggle: resume });
  }
  const toggle = { action: "record:pause", label: words.pause } as const;
  return capsule(meeting, { state: "recording", label: words.recording, motion: true, open, toggle });
}

function finishingState(
  meeting: Named & { pending: number; total: number },
  lang: Language | undefined,
): CapsuleState {
  const words = capsuleWords(lang);
  const { pending, total } = meeting;
  return capsule(meeting, {
    state: "finishing",
    label: words.finishing,
    sub: pending > 0 ? words.pending(pending) : "",
    open: { label: words.open },
    progress: total > 0 ? Math.min(1, Math.max(0, (total - pending) / total)) : null,
  });
}

function offerState(row: RecoveryRow, lang: Language | undefined): CapsuleState {
  const words = capsuleWords(lang);
  const stopped = row.stoppedAt === undefined ? undefined : { at: row.stoppedAt };
  const payload = { id: row.id };
  const end: CapsuleAction = { key: "end", action: "active:end", payload, label: words.endAndWrite };
  const goOn: CapsuleAction = { key: "continue", action: "active:continue", payload, label: words.continue };
  return capsule(row, {
    state: "recovered",
    label: words.recoveredTitle,
    sub: relaunchLine({ stoppedAfterRelaunch: stopped }, lang) ?? words.recoveredBody,
    actions: row.resumable ? [goOn, end] : [end],
  });
}

type Named = Pick<MeetingRecord, "id" | "title" | "elapsed">;

type Shown = Pick<CapsuleState, "state" | "label"> & Partial<CapsuleState>;

/** Each form names only what it shows. */
function capsule(meeting: Named, shown: Shown): CapsuleState {
  const { state, label, sub = "", open = null, toggle = null, actions = [] } = shown;
  const { progress = null, motion = false, stopped = false } = shown;
  const { id, title, elapsed } = meeting;
  return {
    state,
    meetingId: id,
    title,
    elapsed,
    time: clockOf(elapsed),
    label,
    sub,
    open,
    toggle,
    actions,
    progress,
    motion,
    stopped,
    ids: IDS,
  };
}

/** Recorded time as people follow it: 01:05, and 1:02:05 from an hour on. */
export const clockOf = (seconds: number): string => (seconds >= 3600 ? timeOf(seconds) : mmss(seconds));
