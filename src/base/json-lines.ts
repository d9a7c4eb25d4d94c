import type { Readable } from "node:stream";
import { attempt } from "./attempt.ts";
import { isRecord } from "./is-record.ts";

/**
 * Hands over each line of a program's output that is a JSON record, and drops the others. Only a line feed ends a line:
 * the other characters that end lines elsewhere may stand in a JSON text.
 */
export function onJsonLines(output: Readable, take: (record: Record<string, unknown>) => void): void {
  let rest = "";
  output.setEncoding("utf8");
  output.on("data", (text: string) => {
    const lines = (rest + text).split("\n");
    rest = lines.pop()!;
    for (const line of lines) {
      const record: unknown = attempt(() => JSON.parse(line));
      if (isRecord(record)) take(record);
    }
  });
}
