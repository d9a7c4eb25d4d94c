import { contentTokens, overlap } from "../language/text-tools.ts";
import { topicWords } from "../language/topic-words.ts";
import type { MemoryRecord } from "./memory-records.ts";

/**
 * The record that a live card speaks of without naming it: two of its words stand there, and one of them nobody has said here.
 * The model had all records before it, and others may read the minutes of a running meeting, too.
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
