import { existsSync, readFileSync } from "node:fs";
import type { MeetingRecord, Segment } from "../record/index.ts";
import type { StoreLog } from "./options.ts";

const CAP = 64 * 1024 * 1024;

type Kept = { pcm: Uint8Array; meeting: MeetingRecord; piece: Segment };

/** The sound of pieces that have no text yet, so that nothing is read back from disk in the normal case. */
export function createPieceAudio(log: StoreLog) {
  const kept = new Map<Segment, Kept>();
  let bytes = 0;

  function drop(piece: Segment): void {
    bytes -= kept.get(piece)?.pcm.length ?? 0;
    kept.delete(piece);
  }

  /** Sound that is also on disk goes first; sound that is nowhere else only when that was not enough. */
  function makeRoom(newest: Segment): void {
    for (const lossy of [false, true]) {
      for (const { piece, meeting } of kept.values()) {
        if (bytes <= CAP) return;
        if (piece === newest || (!lossy && !isOnDisk(piece))) continue;
        drop(piece);
        if (lossy) log({ ev: "meeting-audio-dropped", id: meeting.id, i: piece.i });
      }
    }
  }

  return {
    drop,
    keep(meeting: MeetingRecord, piece: Segment, pcm: Uint8Array): void {
      kept.set(piece, { pcm, meeting, piece });
      bytes += pcm.length;
      makeRoom(piece);
    },
    /** From memory, else from the piece's file; undefined when the sound is gone. */
    of: (piece: Segment): Uint8Array | undefined => kept.get(piece)?.pcm ?? readPcm(piece.file),
    /** At a meeting's end. A piece that waits for the engine and lies on no disk has its sound only here. */
    dropMeeting(id: string): void {
      for (const { piece, meeting } of [...kept.values()])
        if (meeting.id === id && (piece.status !== "waiting" || isOnDisk(piece))) drop(piece);
    },
    bytes: () => bytes,
  };
}

export function isOnDisk(piece: Segment): boolean {
  return Boolean(piece.file) && existsSync(piece.file!);
}

function readPcm(file: string | null): Uint8Array | undefined {
  if (!file) return undefined;
  try {
    const wav = readFileSync(file);
    const data = wav.indexOf("data", 12, "latin1");
    return data < 0 ? undefined : wav.subarray(data + 8);
  } catch {
    return undefined;
  }
}
