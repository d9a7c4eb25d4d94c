import { existsSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { wavSeconds } from "../base/wav.ts";
import { isRecordedHere } from "../minutes/index.ts";
import { audioPieces, type MeetingRecord, piecesOf } from "../record/index.ts";
import { filesOf, LIMITS, streamSeconds } from "../recorder/index.ts";
import type { Meetings } from "./meetings.ts";
import { hasSound } from "./piece-audio.ts";

/** The length of each piece when the record names none at all. */
const PIECE_SECONDS = 30;

/**
 * Takes up the pieces whose sound reached a disk when the record did not: the application went away between the two,
 * or the disk had room for the one only.
 */
export function takeUpSound(store: Meetings, meeting: MeetingRecord): void {
  const known = piecesOf(meeting);
  let end = Math.max(0, ...known.map((piece) => piece.t0 + piece.dur));
  for (const { i, file } of soundOnDisk(store, meeting.id)) {
    if (meeting.segments[i]) continue;
    if (!hasSound(file)) {
      rmSync(file, { force: true });
      continue;
    }
    const { size, mtimeMs } = statSync(file);
    const dur = known.length > 0 ? wavSeconds(size) : PIECE_SECONDS;
    // Whether the meeting can be continued depends on when its last sound came.
    const at = Math.floor(mtimeMs);
    meeting.segments[i] = { i, file, t0: end, dur, lines: [], status: "pending", at };
    end += dur;
  }
}

/** Files beside the pieces that hold a finished recording. */
const WHOLE = ["recording.m4a", "audio.m4a"];

/**
 * Recorded here, and the application went away before the first piece. Fails for a folder that can't be read: what may
 * be in it must not go.
 */
export function isEmptyRecording(store: Pick<Meetings, "dir" | "options">, meeting: MeetingRecord): boolean {
  const folder = store.dir(meeting.id);
  return (
    isRecordedHere(store, meeting.id) &&
    readdirSync(join(folder, "segments")).length === 0 &&
    audioPieces(meeting).length === 0 &&
    soundOnDisk(store, meeting.id).length === 0 &&
    !meeting.summary &&
    !WHOLE.some((name) => existsSync(join(folder, name))) &&
    // An End within that time would have thrown the recording away, too.
    streamSeconds(filesOf(folder).aac) <= LIMITS.shortRecordingSeconds
  );
}

function soundOnDisk(store: Pick<Meetings, "dir" | "options">, id: string): { i: number; file: string }[] {
  const folders = [join(store.dir(id), "segments"), join(store.options.spool, id)];
  return folders
    .flatMap((folder) =>
      (attempt(() => readdirSync(folder)) ?? []).flatMap((name) => {
        const number = name.match(/^seg-(\d+)\.wav$/)?.[1];
        return number ? [{ i: Number(number), file: join(folder, name) }] : [];
      }),
    )
    .sort((a, b) => a.i - b.i);
}
