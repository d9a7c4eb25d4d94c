import { MONEY, NUMBER_WORDS } from "./number-words.ts";
import { remembered } from "./remembered.ts";
import { contentTokens, shareOf } from "./text-tools.ts";

/** The words that tell what a text is about: "two million riyals" doesn't say for what. */
export const topicWords = remembered((text) =>
  contentTokens(text).filter((word) => !MONEY.has(word) && !NUMBER_WORDS.has(word)),
);

/** How much two texts are about one thing: 0 to 1. */
export const onTopic = (a: string, b: string): number => shareOf(topicWords(a), topicWords(b));
