import { audioPieces, type MeetingRecord } from "../../record/index.ts";
import type { SilenceCheck } from "./check.ts";

/** What the watch has already taken into account of one meeting. */
export type Heard = {
  check: Pick<SilenceCheck, "speech" | "sound">;
  /** The pieces already judged. */
  seen: Set<number>;
  /** The recorded second at which the last speech ended. */
  lastSpeechSec: number;
  /** The active seconds already counted. */
  micSeen: number;
  /**
   * Microphone and page of the recorded call are gone, and something still plays: a film after the call, or the call itself
   * while somebody looks at another tab.
   */
  isCallAway: boolean;
};

/**
 * Passes new speech among the pieces on to the check; true while one still waits for its words. A piece that
 * failed or waits for the speech engine counts as speech: a meeting is never ended on a guess.
 */
export function hearPieces(heard: Heard, meeting: MeetingRecord, now: number): boolean {
  if (heard.isCallAway) return false;
  let isUndecided = false;
  for (const piece of audioPieces(meeting)) {
    if (heard.seen.has(piece.i)) continue;
    if (piece.status === "pending") {
      isUndecided = true;
      continue;
    }
    heard.seen.add(piece.i);
    const isSilent = piece.status === "done" && !piece.lines.some((line) => line.text.trim());
    if (isSilent) continue;
    heard.check.speech(piece.at, now);
    heard.lastSpeechSec = Math.max(heard.lastSpeechSec, piece.t0 + piece.dur);
  }
  return isUndecided;
}

/** Every new active second of the room is speech, whatever words came of it. */
export function hearRoom(heard: Heard, { mic, elapsed }: MeetingRecord, now: number): void {
  if (!mic) return;
  const { activeS = 0, quietS = 0 } = mic;
  // A continued meeting has a new recorder page, which counts from zero.
  if (activeS < heard.micSeen) heard.micSeen = 0;
  if (activeS <= heard.micSeen) return;
  heard.micSeen = activeS;
  if (heard.isCallAway) heard.check.sound(now);
  else heard.check.speech(now);
  heard.lastSpeechSec = Math.max(heard.lastSpeechSec, elapsed - quietS, 0);
}
