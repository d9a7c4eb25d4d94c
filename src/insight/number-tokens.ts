import { NUMBER_WORDS, type NumberWord } from "./number-words.ts";
import { fold, noMarks } from "./text-tools.ts";

/** A text cut into what the reader of numbers looks at: figures, words and marks. */
export type Token = Partial<NumberWord> & {
  text: string;
  start: number;
  end: number;
  value?: number;
  /** Written together with "and", with "to", or with the article. */
  joins?: boolean;
  to?: boolean;
  the?: boolean;
  /** A hyphen stands before it. */
  hyphen?: boolean;
};

/** What may be written together with a number word: "and", "so", "with", "for", "this" and the article. */
const PREFIXES = "و ال وال ب ل ف وب ول وف بال لل فال وبال ولل هال بهال عال".split(" ");

/** They hold a number word and count nothing. */
const NO_NUMBER = new RegExp(
  "(?<![\\p{L}\\d:])(?:" +
    [
      // Times of day, which people say in other words: "half past ten".
      "(?:[01]?\\d|2[0-4]):[0-5]\\d",
      "24/7",
      "fifty[ -]fifty",
      "thanks a million",
      "a (?:thousand|million) thanks",
      "(?:الف )+(?:مبروك|شكر|سلامه|تحيه|عافيه|هلا|مرحبا)\\p{L}*",
      "ميه ميه",
    ].join("|") +
    ")(?![\\p{L}\\d:])",
  "gu",
);

const SCALE = "(?:%|٪|thousand|million|billion|الف|مليون|مليار)";
const DECIMAL_COMMA = new RegExp(`(?<=\\d)[,،](?=\\d{1,2}\\s*${SCALE})`, "g");
const SLASHED = new RegExp(`(?<![\\d/])([13])/([24])(?=\\s*${SCALE})`, "g");
const FRACTIONS: Record<string, string> = { "1/2": "half", "1/4": "quarter", "3/4": "three quarters" };

/** One way of writing figures: "1.250.000", «٥٠،٠٠٠», "50 000", "2,5 million", "1½". */
const plainFigures = (text: string): string =>
  text
    .replace(/(?<=\d)[,٬،](?=\d{3}(?!\d))/g, "")
    .replace(/(?<![\d.])\d{1,3}(?:\.\d{3}){2,}(?![\d.])/g, (grouped) => grouped.replaceAll(".", ""))
    .replace(/(?<![\d.,])\d{1,3}(?: \d{3})* 000(?!\d)/g, (grouped) => grouped.replaceAll(" ", ""))
    .replace(DECIMAL_COMMA, ".")
    .replace(/(?<=\d)٫(?=\d)/g, ".")
    .replace(/(?<![\d\p{L}])\.(?=\d)/gu, "0.")
    .replace(SLASHED, "$1⁄$2")
    .replace(/(\d*) ?([13])⁄([24])/g, (written, whole, over, under) => {
      const part = FRACTIONS[`${over}/${under}`] ?? written;
      return whole ? `${whole} and a ${part}` : part;
    });

/** The folded text, and its tokens. Hyphens join words; any other mark ends a number. */
export function tokensOf(written: string): { text: string; tokens: Token[] } {
  const folded = fold(noMarks(written)).replace(NO_NUMBER, " ; ");
  const text = /\d/.test(folded) ? plainFigures(folded) : folded;
  if (!/[\d\p{L}]/u.test(text)) return { text, tokens: [] };
  // "B2B", "m²" and "Q3" are names: their figures count nothing.
  const pieces = text.matchAll(
    /(?<!\p{L})[a-zم]\d+[a-z]?(?!\p{L})|\d+(?:\.\d+)?|\p{L}+|[^\s\p{L}\d\u2010-]|\n/gu,
  );
  const tokens = Array.from(pieces, ({ 0: piece, index }) => ({
    ...(/^\d/.test(piece) ? { value: Number(piece) } : wordOf(piece)),
    text: piece,
    start: index,
    end: index + piece.length,
    ...(/[-\u2010]/.test(text[index - 1] ?? "") && { hyphen: true }),
  }));
  return { text, tokens };
}

function wordOf(word: string): Partial<Token> | undefined {
  const own = NUMBER_WORDS.get(word);
  if (own || !/^[وفبلاهع]/.test(word)) return own;
  for (const prefix of PREFIXES) {
    const rest = word.startsWith(prefix) ? word.slice(prefix.length) : "";
    const number = NUMBER_WORDS.get(rest);
    // «لست» is "I am not" far more often than "for six".
    if (number && (rest.length > 2 || rest === "نص" || /^و?(?:ال)?$/.test(prefix)))
      return {
        ...number,
        joins: prefix.startsWith("و"),
        to: prefix === "ل",
        the: /ا?لل?$/.test(prefix) && prefix.length > 1,
      };
  }
  return undefined;
}
