import { readFile } from "node:fs/promises";
import { SAMPLE_RATE } from "../../base/wav.ts";

const IN_MEETING = /(?:^|[/\\])([^/\\]+)[/\\]segments[/\\]seg-(\d+)\.wav$/;
/** Where a piece lies that its meeting's own folder refused. */
const SPOOLED = /(?:^|[/\\])([^/\\]+)[/\\]seg-(\d+)\.wav$/;

/** The meeting and the piece that a file of sound belongs to. */
export function refOf(file: string | null | undefined): { meetingId: string; index: number } | undefined {
  const [, meetingId, index] = IN_MEETING.exec(file ?? "") ?? SPOOLED.exec(file ?? "") ?? [];
  return meetingId === undefined ? undefined : { meetingId, index: Number(index) };
}

/** The sound of a saved piece, or undefined when the file is not one. */
export async function readPiece(file: string): Promise<Uint8Array | undefined> {
  const wav = await readFile(file).catch(() => undefined);
  if (!wav || wav.length < 46 || wav.toString("latin1", 0, 4) !== "RIFF") return undefined;
  if (wav.readUInt32LE(24) !== SAMPLE_RATE || wav.readUInt16LE(34) !== 16) return undefined;
  const data = wav.indexOf("data", 12, "latin1");
  return data < 0 ? undefined : wav.subarray(data + 8);
}
