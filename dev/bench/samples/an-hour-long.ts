import { join } from "node:path";
import type { MeetingRecord } from "../../../src/record/index.ts";

const SAYING = "We looked at the budget for the next quarter and agreed to move the launch to the first week";
const PIECES = 450;
const DAY = 24 * 60 * 60 * 1000;

/** The record of the nth finished meeting of an hour, some 160 kB, one a day. */
export function anHourLong(n: number, exportBase: string) {
  const startedAt = Date.UTC(2012, 0, 1, 9) + n * DAY;
  const day = new Date(startedAt).toISOString().slice(0, 10);
  const id = `${day}-0900`;
  const segments = Array.from({ length: PIECES }, (_, i) => ({
    i,
    file: `/home/sarah/.quorvel/brain/meetings/${id}/segments/seg-${String(i).padStart(4, "0")}.wav`,
    t0: i * 8,
    dur: 8,
    lines: [{ t: i * 8, text: `${SAYING} ${i}` }],
    status: "done" as const,
    at: startedAt + i * 8000,
    lang: "en",
    engine: "whisper-warm",
  }));
  return {
    id,
    title: "Budget",
    startedAt,
    elapsed: 3600,
    status: "done",
    segments,
    lang: "en",
    error: "",
    words: PIECES * 20,
    lastSeg: true,
    context: null,
    detect: { auto: false },
    exportDir: join(exportBase, day.slice(0, 4), day, "0900 · Budget"),
    summary: {
      title: "Budget",
      topic: "The next quarter",
      summary: `${SAYING}.\n\n${`${SAYING}. `.repeat(12)}`,
      attendees: ["Sara", "Omar"],
      topicsDiscussed: ["Budget"],
      tags: ["budget", "launch", "planning"],
      decisions: [SAYING],
      actionItems: [{ task: "Move the launch", owner: "Sara", due: null }],
      risks: [],
    },
  } satisfies Partial<MeetingRecord>;
}
