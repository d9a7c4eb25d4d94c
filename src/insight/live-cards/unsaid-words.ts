import { contentTokens, overlap } from "../language/text-tools.ts";
import { topicWords } from "../language/topic-words.ts";
import type { MemoryRecord } from "./memory-records.ts";

/**
 * The earlier decision or task that a live card gives away without naming its meeting: both have two words in common, and
 * one of these was never said in this meeting. Such a card waits until the owner links the two meetings, since colleagues
 * may read the minutes while the meeting runs.
 */
export function unsaidSource(
  text: string,
  records: readonly MemoryRecord[],
  said: readonly string[],
): MemoryRecord | undefined {
  const words = topicWords(text);
  const unsaid = words.filter((word) => !said.some((line) => overlap([word], contentTokens(line)) > 0));
  const has = (record: MemoryRecord, some: readonly string[]) => overlap(some, contentTokens(record.text));
  return records.find((record) => has(record, unsaid) > 0 && has(record, words) > 1);
}
