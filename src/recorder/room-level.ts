import { isRecord } from "../base/is-record.ts";
import type { MeetingRecord, MicEvidence } from "../record/index.ts";
import type { PageCalls } from "./page-calls.ts";

const MIC_KEYS = ["seconds", "activeS", "quietS", "floorDb", "levelDb", "peakDb"] as const;

/** What the page answered, when every number of it can be one. */
export function micOf(answer: unknown): MicEvidence | undefined {
  if (!isRecord(answer)) return undefined;
  const evidence: MicEvidence = {};
  for (const key of MIC_KEYS) {
    const value = answer[key];
    if (typeof value !== "number" || !(Math.abs(value) <= 10_000_000)) return undefined;
    evidence[key] = Math.round(value);
  }
  return evidence;
}

type Store = {
  cur: MeetingRecord | null;
  on(event: "tick", run: (meeting: MeetingRecord) => void): unknown;
};

/** Keeps the room's level on the meeting being recorded, once for each recorded second: a few numbers, never sound. */
export function watchRoomLevel(store: Store, page: Pick<PageCalls, "roomLevel">): void {
  store.on("tick", (meeting) => {
    void page.roomLevel().then((answer) => {
      const evidence = micOf(answer);
      if (evidence && store.cur === meeting) meeting.mic = evidence;
    });
  });
}
