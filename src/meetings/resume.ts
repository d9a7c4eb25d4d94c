import { readdirSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { within } from "../base/within.ts";
import { type MeetingRecord, piecesOf, type Segment } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";

/** The length of a piece that nobody wrote down. */
const PIECE_SECONDS = 30;
const ENGINE_WAIT_MS = 20_000;

/** Finishes a saved meeting again: what has no text is transcribed, then comes its end. */
export async function resume(store: Meetings, id: string): Promise<void> {
  const meeting = store.load(id);
  // It is on its way already; a recording would end under its open microphone.
  if (["recording", "transcribing", "summarizing"].includes(meeting.status)) return;
  if (piecesOf(meeting).length === 0) meeting.segments = piecesOnDisk(store, meeting);
  meeting.status = "transcribing";
  store.save(meeting);
  try {
    await within(store.options.clock, store.hold(meeting), ENGINE_WAIT_MS, "speech engine");
  } catch {
    // The pieces wait for it by themselves.
  }
  for (const piece of piecesOf(meeting)) if (piece.status !== "done") store.enqueue(meeting, piece.i, true);
  store.enqueue(meeting, null);
}

/** The record may never have been saved after its start, while the sound was. */
function piecesOnDisk(store: Meetings, meeting: MeetingRecord): Segment[] {
  const folder = join(store.dir(meeting.id), "segments");
  const wavs = (attempt(() => readdirSync(folder)) ?? []).filter((name) => name.endsWith(".wav")).sort();
  return wavs.map((name, i) => ({
    i,
    file: join(folder, name),
    t0: i * PIECE_SECONDS,
    dur: PIECE_SECONDS,
    lines: [],
    status: "pending",
    at: store.options.clock.now(),
  }));
}
