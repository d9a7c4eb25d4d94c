import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { wavSeconds } from "../base/wav.ts";
import { type MeetingRecord, piecesOf } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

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
    const dur = known.length > 0 ? wavSeconds(statSync(file).size) : PIECE_SECONDS;
    const at = store.options.clock.now();
    meeting.segments[i] = { i, file, t0: end, dur, lines: [], status: "pending", at };
    end += dur;
  }
}

function soundOnDisk(store: Meetings, id: string): { i: number; file: string }[] {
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
