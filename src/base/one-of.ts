/** The value when it is one of the words; undefined for anything else that somebody sent. */
export function oneOf<Word extends string>(words: readonly Word[], value: unknown): Word | undefined {
  return words.find((word) => word === value);
}
