import { copyFileSync, linkSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { type MeetingRecord, piecesOf, type Segment } from "../record/index.ts";
import { isOnDisk } from "./piece-audio.ts";

type Owed = { piece: Segment; copy: string };

/**
 * Keeps the sound of pieces that the server still has to read through the join of a meeting's audio, which deletes
 * the pieces' files. Answers whether a piece now lies elsewhere.
 */
export async function keepOwedPieces(
  meeting: MeetingRecord,
  joinAudio: () => Promise<void>,
): Promise<boolean> {
  const owed = piecesOf(meeting).flatMap((piece) => copyOwed(piece) ?? []);
  const before = markOf(meeting.audio);
  const settle = () => {
    const after = markOf(meeting.audio);
    const joined = after !== undefined && after !== before;
    for (const { piece, copy } of owed) {
      if (joined || !isOnDisk(piece)) piece.file = copy;
      else rmSync(copy, { force: true });
    }
    return owed.some(({ piece, copy }) => piece.file === copy);
  };
  try {
    await joinAudio();
  } catch (error) {
    settle();
    throw error;
  }
  return settle();
}

function copyOwed(piece: Segment): Owed | undefined {
  if (!isOnDisk(piece) || !(piece.serverOwed || piece.status === "error")) return undefined;
  const copy = join(dirname(piece.file!), `owed-${String(piece.i).padStart(4, "0")}.wav`);
  // An earlier join has left the sound there: this is the only copy.
  if (basename(piece.file!) === basename(copy)) return undefined;
  try {
    rmSync(copy, { force: true });
    try {
      linkSync(piece.file!, copy);
    } catch {
      copyFileSync(piece.file!, copy);
    }
    return { piece, copy };
  } catch {
    return undefined;
  }
}

/** Tells one audio file from the next under the same name. */
function markOf(file: string | undefined): string | undefined {
  const found = file && statSync(file, { throwIfNoEntry: false });
  return found ? `${file} ${found.ino} ${found.mtimeMs} ${found.size}` : undefined;
}
