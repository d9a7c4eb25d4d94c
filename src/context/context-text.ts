import { wholeWord } from "../base/whole-word.ts";

/** A text as keywords are looked for in it: in lower case, without the marks that only steer the direction of writing. */
export function searchable(text: string | null | undefined): string {
  return (text ?? "").toLowerCase().replace(/[\u200B-\u200F\u202A-\u202E\u2066-\u2069\uFEFF]/g, "");
}

export function domainOf(address: string): string {
  return address
    .slice(address.lastIndexOf("@") + 1)
    .trim()
    .toLowerCase();
}

/** How often a keyword stands in a searchable text as a word of its own, in any script. */
export function hitsOf(keyword: string, text: string): number {
  const wanted = searchable(keyword).trim();
  return wanted ? (text.match(wholeWord(wanted, "gu"))?.length ?? 0) : 0;
}

/** The words of a title that are long enough to tell it from others. */
export function titleWords(title: string | null | undefined): string[] {
  return searchable(title)
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => word.length >= 3);
}
