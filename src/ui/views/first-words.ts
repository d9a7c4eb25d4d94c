import { cutText } from "../../base/cut-text.ts";

/** The beginning of a text for one line, of at most `most` characters. */
export function firstWords(text: unknown, most = 80): string {
  const line = String(text ?? "")
    .replace(/\s+/g, " ")
    .trim();
  return line.length > most ? `${cutText(line, most - 1).trimEnd()}…` : line;
}
