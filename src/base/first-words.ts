import { cutText } from "./cut-text.ts";

/** The beginning of a text for one line, of at most `most` characters: whole words, unless one is very long. */
export function firstWords(text: unknown, most = 80): string {
  const line = String(text ?? "")
    .replace(/\s+/g, " ")
    .trim();
  if (line.length <= most) return line;
  const words = line.lastIndexOf(" ", most - 1);
  return `${cutText(line, words > most / 2 ? words : most - 1).trimEnd()}…`;
}
