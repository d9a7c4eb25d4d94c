/** The first `most` UTF-16 units of a text, without half characters: those can neither be saved nor encoded. */
export function cutText(text: string, most: number): string {
  return text.slice(0, most).replace(/\p{Surrogate}/gu, "");
}

/** A text in one line of at most so many units; empty for what is none. */
export function oneLine(value: unknown, most: number): string {
  return typeof value === "string" ? cutText(value.replace(/\s+/g, " ").trim(), most) : "";
}
