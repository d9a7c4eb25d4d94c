import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { MeetingRecord } from "../../../src/record/index.ts";

/** Writes a meeting's record where a store with this folder of meetings finds it. */
export function writeRecord(meetings: string, record: Partial<MeetingRecord>): void {
  const folder = join(meetings, record.id!);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "meeting.json"), JSON.stringify(record));
}
