import type { Segment } from "../../record/index.ts";
import { atLeast0, clamp, str } from "../answers/fields.ts";
import { pauseIn } from "../answers/speakers.ts";
import type { SegmentBody } from "../api/meeting-shapes.ts";

/** The server takes no more in one piece. */
const MAX_LINES = 40;
/** Engines whose text outranks the one of the quick pass. */
const BETTER_ENGINES = ["whisper-warm", "cohere"];

/** A piece's number on the server: its own, or its place among the pieces. */
export const seqOf = ({ i }: Pick<Segment, "i">, position: number): number =>
  Number.isInteger(i) ? i : position;

/**
 * A piece of the transcript as the server takes it. One without text goes all the same, with no lines: the numbers
 * of the pieces must stay aligned. `elapsed` is the recorded time so far, while the meeting records.
 */
export function segmentBody(piece: Segment, elapsed?: number): SegmentBody {
  return {
    t0: atLeast0(piece.t0),
    dur: clamp(0, 60, piece.dur),
    ...(piece.lang && { lang: str(piece.lang, 8) }),
    ...(piece.engine && { engine: str(piece.engine, 40) }),
    ...(BETTER_ENGINES.includes(piece.engine!) && { rank: "device-turbo" as const }),
    lines: piece.status === "done" && !piece.pause ? linesOf(piece) : [],
    ...(piece.pause && { pause: pauseIn(piece.pause) }),
    ...(elapsed !== undefined && { elapsed: Math.round(elapsed) }),
  };
}

function linesOf(piece: Segment): SegmentBody["lines"] {
  const lines = piece.lines
    .map(({ t, text }) => ({ t: atLeast0(t), text: str(text, 2000).trim() }))
    .filter(({ text }) => text);
  if (lines.length <= MAX_LINES) return lines;
  const rest = lines.slice(MAX_LINES - 1);
  const text = str(rest.map((line) => line.text).join(" "), 2000);
  return [...lines.slice(0, MAX_LINES - 1), { t: rest[0]!.t, text }];
}
