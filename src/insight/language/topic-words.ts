import { MEASURES, NUMBER_WORDS } from "./number-words.ts";
import { remembered } from "./remembered.ts";
import { contentTokens, shareOf } from "./text-tools.ts";

/** The words that tell what a text is about: "two million riyals" and "ninety days" don't say for what. */
export const topicWords = remembered((text) =>
  contentTokens(text).filter((word) => !MEASURES.has(word) && !NUMBER_WORDS.has(word)),
);

/** How much two texts are about one thing: 0 to 1. */
export const onTopic = (a: string, b: string): number => shareOf(topicWords(a), topicWords(b));
