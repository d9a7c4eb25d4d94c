/** The text holds a letter or a digit of any script; a lone full stop or a music sign is not speech. */
export function spoken(text: string): boolean {
  return /[\p{L}\p{N}]/u.test(text);
}

/** Removes the tags that the speech server puts in place of noise, and folds white space. */
export function tidy(text: string): string {
  return text
    .replace(/\[[a-z_ ]+\]/gi, " ")
    .replace(/\((?:silence|music|applause|laughter|noise|blank[_ ]audio)\)/gi, " ")
    .replace(/\s+/g, " ")
    .trim();
}
