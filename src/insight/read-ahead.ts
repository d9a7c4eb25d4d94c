import { breathe } from "../base/breathe.ts";
import { clausesOf } from "./clauses.ts";
import { consequential, decisionCues, ownerless } from "./cues.ts";
import { wordsOf } from "./live-checks.ts";
import { numberUses } from "./number-uses.ts";
import { normNumbers, numbersOf, strongTyped } from "./numbers.ts";
import { contentTokens } from "./text-tools.ts";

/**
 * Reads all lines, with the event loop free in between. The first pass over a meeting that went on after a restart
 * meets thousands of them at once; later passes find all but the newest read.
 */
export async function readAhead(texts: readonly string[]): Promise<void> {
  for (const [i, text] of texts.entries()) {
    contentTokens(text);
    wordsOf(text);
    strongTyped(text);
    numberUses(text);
    clausesOf(text);
    numbersOf(normNumbers(text));
    ownerless(text);
    consequential(text);
    decisionCues(text);
    if (i % AT_ONCE === AT_ONCE - 1) await breathe();
  }
}

/** A few milliseconds' work. */
const AT_ONCE = 20;
