import { type FollowupCard, KINDS, MAIN } from "../record/index.ts";
import { says } from "./live-checks.ts";
import { numbersSupported } from "./live-classes.ts";

/** Quotation marks promise that somebody used the words, and a sum that somebody named it. Models promise it lightly. */

const QUOTED = /(?<![\p{L}\p{N}])["“«]([^"“”«»]+)["”»]/gu;

/** Takes the marks off words that none of the texts has. */
export const trulyQuoted = (text: string, known: readonly string[]): string =>
  text.replace(QUOTED, (quoted, words: string) => (known.some((one) => says(one, words)) ? quoted : words));

/** What was proposed, without the items whose sums are in none of the texts. An idea may have numbers of its own. */
export function withoutInvented(card: FollowupCard, known: readonly string[]): FollowupCard {
  const kept = { ...card };
  for (const kind of KINDS)
    kept[kind] = card[kind]
      .filter(
        (item) =>
          kind === "better" || numbersSupported({ text: item[MAIN[kind]] ?? "", evidence: [] }, [], known),
      )
      .map((item) => {
        const { why, note } = item;
        return {
          ...item,
          [MAIN[kind]]: trulyQuoted(item[MAIN[kind]] ?? "", known),
          ...(why && { why: trulyQuoted(why, known) }),
          ...(note && { note: trulyQuoted(note, known) }),
        };
      });
  return kept;
}

/** A statement to check stands in quotation marks only as somebody made it. */
export function markReworded({ check }: FollowupCard, said: readonly string[]): void {
  for (const item of check) if (!said.some((line) => says(line, item.claim ?? ""))) item.reworded = true;
}
