import { isRecord } from "../base/is-record.ts";
import type { MeetingRecord, MicEvidence } from "../record/index.ts";
import { createMicActivity, MIC, type MicTracker } from "./mic-activity.ts";
import type { RecorderGlobals, RunInPage } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";

const MIC_KEYS = ["seconds", "activeS", "quietS", "floorDb", "levelDb", "peakDb"] as const;

/** Six numbers cross from the page, never sound. The first reading installs the tracker beside the cutter. */
const READ_JS = pageScript(
  (create, mic) => {
    try {
      const page = globalThis as unknown as RecorderGlobals & { __mic?: MicTracker };
      if (!page.__mic) {
        const port = page.node?.port;
        if (!port) return undefined;
        const tracker = create(mic);
        // The cutter's own handler stays the port's `onmessage`; the End window replaces only that one.
        port.addEventListener("message", ({ data }: MessageEvent<Float32Array>) => {
          if (!data?.length) return;
          let squares = 0;
          for (const sample of data) squares += sample * sample;
          tracker.push(Math.sqrt(squares / data.length));
        });
        page.__mic = tracker;
      }
      return page.__mic.evidence();
    } catch {
      return undefined;
    }
  },
  createMicActivity,
  MIC,
);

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

/** Keeps the room's level on the meeting being recorded, once for each recorded second. */
export function watchRoomLevel(store: Store, run: RunInPage): void {
  store.on("tick", (meeting) => {
    void run(READ_JS)
      .then((answer) => {
        const evidence = micOf(answer);
        if (evidence && store.cur === meeting) meeting.mic = evidence;
      })
      .catch(() => {});
  });
}
