import { esc } from "../../base/escape-html.ts";

const FILLERS = new Set(
  "the,a,an,of,on,in,and,or,to,for,with,about,what,was,were,is,did,we,meeting,meetings,ما,في,من,عن,على,هل,اجتماع,الاجتماع".split(
    ",",
  ),
);

/** Letters that people write one for the other. */
const SAME_LETTERS: Readonly<Record<string, string>> = Object.fromEntries(
  [..."اأإآ"]
    .map((letter) => [letter, "[اأإآٱ]"])
    .concat(
      [..."يى"].map((letter) => [letter, "[يى]"]),
      [
        ["ه", "[هة]"],
        ["ة", "[هة]"],
      ],
    ),
);

/** The words of a search that are worth marking in what was found. */
export function queryWords(query: string): string[] {
  const words = query
    .toLowerCase()
    .replace(/[^\p{L}\p{N}\s]/gu, " ")
    .split(/\s+/)
    .filter((word) => word.length > 1 && !FILLERS.has(word))
    .map((word) => (/^ال.{3}/u.test(word) ? word.slice(2) : word));
  return [...new Set(words)].slice(0, 12);
}

/** A text with the query's words marked; the marks are all that becomes markup. */
export function highlight(text: string, query: string): string {
  const words = queryWords(query).sort((a, b) => b.length - a.length);
  if (words.length === 0) return esc(text);
  const pattern = words.map((word) => {
    // Only letters and digits are left in a word, so none of them means anything to a pattern.
    const letters = [...word].map((letter) => SAME_LETTERS[letter] ?? letter).join("");
    return /[\u0600-\u06FF]/.test(word) ? `(?:ال)?${letters}` : letters;
  });
  return text
    .split(new RegExp(`(${pattern.join("|")})`, "giu"))
    .map((piece, place) => (place % 2 ? `<mark>${esc(piece)}</mark>` : esc(piece)))
    .join("");
}
