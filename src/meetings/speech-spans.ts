import { execFile } from "node:child_process";

/** A stretch of speech in a file, in seconds. */
export type Span = { from: number; to: number };

/** In seconds: longer stretches are cut, shorter ones are no speech, and each gets a margin, so that no word loses its end. */
const LONGEST = 15;
const SHORTEST = 0.3;
const MARGIN = 0.15;
const LIMIT_MS = 60_000;

/**
 * Where there is speech in a file, as ffmpeg's silence filter hears it, for the owner's own speech tools. Without ffmpeg all
 * of it counts. A running meeting is cut in `src/speech/segmenter.ts`.
 */
export function speechSpans(ffmpeg: string, file: string, total: number): Promise<Span[]> {
  const args = ["-i", file, "-af", "silencedetect=noise=-35dB:d=0.45", "-f", "null", "-"];
  return new Promise((resolve) => {
    const limits = { timeout: LIMIT_MS, killSignal: "SIGKILL", maxBuffer: 16 * 1024 * 1024 } as const;
    // What ffmpeg said until it failed may end in a silence, and the rest of the file would never be heard.
    execFile(ffmpeg, args, limits, (failure, _out, said) => resolve(spansOf(failure ? "" : said, total)));
  });
}

export function spansOf(said: string, total: number): Span[] {
  const spans: Span[] = [];
  let speechFrom: number | undefined = 0;
  const speechUntil = (to: number) => {
    if (speechFrom !== undefined && to - speechFrom > SHORTEST) spans.push({ from: speechFrom, to });
    speechFrom = undefined;
  };
  for (const [, mark, at] of said.matchAll(/silence_(start|end): (-?[\d.]+)/g)) {
    if (mark === "start") speechUntil(Number(at));
    else speechFrom = Number(at);
  }
  speechUntil(total);
  return spans.flatMap((span) => cut(span, total));
}

function cut({ from, to }: Span, total: number): Span[] {
  const parts: Span[] = [];
  for (let at = from; at < to; at += LONGEST) {
    const end = Math.min(at + LONGEST, to);
    parts.push({ from: Math.max(0, at - MARGIN), to: Math.min(total, end + MARGIN) });
  }
  return parts;
}
