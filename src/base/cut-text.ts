/** The first `most` UTF-16 units of a text, without the half of a character that the cut may leave. */
export function cutText(text: string, most: number): string {
  return text.length <= most ? text : text.slice(0, most).replace(/[\uD800-\uDBFF]$/, "");
}
