import { mmss, type TranscriptLine } from "../../record/index.ts";

/** A line that has been said, with the mark that stands for it in the prompts. */
export type LiveLine = { t: number; mark: string; text: string };

/** The lines in the order they were said. */
export function liveLines(lines: readonly Pick<TranscriptLine, "t" | "text">[]): LiveLine[] {
  return lines
    .filter(({ text }) => text.trim())
    .sort((a, b) => a.t - b.t)
    .map(({ t, text }) => ({ t, text, mark: mmss(t) }));
}
