import { inSteps } from "../base/steps.ts";
import { clausesOf } from "./clauses.ts";
import { consequential, decisionCues, ownerless } from "./cues.ts";
import { quotedWords, spokenWords } from "./live-checks.ts";
import { numberUses } from "./number-uses.ts";
import { strongTyped } from "./numbers.ts";
import { contentTokens } from "./text-tools.ts";

const READINGS: ((text: string) => unknown)[] = [
  contentTokens,
  quotedWords,
  spokenWords,
  strongTyped,
  numberUses,
  clausesOf,
  ownerless,
  consequential,
  decisionCues,
];

/**
 * Reads all lines, with the event loop free in between. The first pass over a meeting that went on after a restart
 * meets thousands of them at once; later passes find all but the newest read.
 */
export const readAhead = (texts: readonly string[]): Promise<void> =>
  inSteps(texts, (text) => {
    for (const read of READINGS) read(text);
  });
