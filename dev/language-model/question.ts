import { fold } from "./due-date.ts";

const ENGLISH = [
  "(?:is|are|does|did|can|could|will|would|should) (?:i|you|we|they|he|she|it|the|this|that|there)",
  "do (?:i|you|we|they)",
  "(?:how|what|who|when|where|why|which) (?:is|are|do|does|did|can|could|will|would|should|much|many)",
];
const FIRST_WORDS = new RegExp(
  `^(?:(?:and|so|but|ok|(?:hey|hi|hello)(?: [a-z]+)?),? )?(?:${ENGLISH.join("|")}) |^و?(?:هل|كم|متي|ماذا|لماذا|كيف|اين) `,
);

/** Whether a sentence asks something: by its mark, else by its first words, since speech and drafts may lack the mark. */
export const isQuestion = (sentence: string): boolean =>
  /[?؟]/.test(sentence) || FIRST_WORDS.test(fold(sentence));
