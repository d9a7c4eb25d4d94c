/**
 * Arabic characters for each letter, which tells an Arabic text from an English one: 0 without any, about 1 for an Arabic
 * text, whose commas count, too.
 */
export function arabicShare(text: string): number {
  const letters = text.match(/\p{L}/gu)?.length ?? 0;
  return letters === 0 ? 0 : (text.match(/[\u0600-\u06FF]/g)?.length ?? 0) / letters;
}
