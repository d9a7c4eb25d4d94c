import { randomUUID } from "node:crypto";
import { until } from "../../base/testing/until.ts";
import type { Client } from "../../client/index.ts";
import type { Meetings } from "../../meetings/index.ts";
import { sound } from "../../meetings/testing/test-store.ts";
import type { MeetingRecord } from "../../record/index.ts";

/** A meeting with enough said in it for minutes, which the account's server has written. */
export async function meeting(store: Meetings): Promise<MeetingRecord> {
  const record = store.start({ lang: "en" });
  const pieces = 8;
  for (let i = 0; i < pieces; i++) store.segment(i, sound(3), i * 3, i === pieces - 1, i * 3 + 3);
  await until(() => record.status === "done" && record.summary !== null, "the minutes");
  return record;
}

const SAID = [
  "We decided to launch the new website in March.",
  "Sarah will write the press release.",
  "Omar will call the printer.",
  "How much does the printer charge?",
];

/** What is said in a meeting that has a decision, two tasks and a question. */
export const workshop = (piece: number): string =>
  SAID[piece - 1] ?? `Point ${piece} is the budget for the coming year.`;

/** A meeting that another computer of the account has recorded. */
export async function recordedElsewhere(
  { api }: Client,
  { title, startedAt, attendees = [] }: { title: string; startedAt: string; attendees?: string[] },
): Promise<string> {
  const id = randomUUID();
  await api.importMeeting(id, {
    ...{ title, startedAt, localId: id, timezone: "UTC", elapsed: 600, lang: "en", words: 500 },
    ...{ orgId: null, orgState: "unsorted", resolvedBy: "auto", context: null },
    source: { capture: "mic", surface: null, auto: false },
    summary: { title, decisions: [], attendees },
    todo: {},
    memoryLinks: {},
  });
  return id;
}
