import type { Timer } from "../base/clock.ts";
import { isOpen, type MeetingRecord, piecesOf } from "../record/index.ts";
import type { Meetings } from "./meetings.ts";
import { saveSound } from "./piece-intake.ts";
import { writeCopies } from "./write-minutes.ts";

const AGAIN_MS = 60_000;

/**
 * A full disk, or a drive that is away, takes neither records nor sound nor minutes. What it refused lives on in
 * memory and is written once there is room: with the next save that succeeds, each minute, and when the application
 * quits.
 */
export function createUnsaved(store: Meetings) {
  const waiting = new Set<MeetingRecord>();
  let timer: Timer | undefined;
  let isWriting = false;
  /** Something of ours had no room, which the next save that succeeds may have made. */
  let isFull = false;

  function stop(): void {
    store.options.clock.clearInterval(timer);
    timer = undefined;
  }

  function write(meeting: MeetingRecord): void {
    saveSound(store, meeting);
    const isSaved = store.save(meeting, false);
    if (isSaved && meeting.exportDue && !isOpen(meeting)) writeCopies(store, meeting);
    if (piecesOf(meeting).some(store.audio.isOnlyHere)) note(meeting);
  }

  function note(meeting: MeetingRecord): void {
    isFull = true;
    noteExport(meeting);
  }

  function noteExport(meeting: MeetingRecord): void {
    waiting.add(meeting);
    timer ??= store.options.clock.setInterval(writeAgain, AGAIN_MS);
  }

  function writeAgain(): void {
    // Each save in here calls for it, too.
    if (isWriting || waiting.size === 0) return;
    isWriting = true;
    isFull = false;
    const meetings = [...waiting].filter((meeting) => !store.isGone(meeting));
    waiting.clear();
    try {
      for (const meeting of meetings) write(meeting);
    } finally {
      isWriting = false;
    }
    if (waiting.size === 0) stop();
  }

  return {
    stop,
    /** Its record or some of its sound is in memory only. */
    note,
    /** Its files for people are older than its record. */
    noteExport,
    writeAgain,
    holds: (meeting: MeetingRecord): boolean => waiting.has(meeting),
    /** A record found room. */
    roomFound(): void {
      if (isFull) writeAgain();
    },
  };
}
