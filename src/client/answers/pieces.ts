import { isRecord } from "../../base/is-record.ts";
import type { RecordingUpload, SegmentAck, SegmentAnswer } from "../api/meeting-shapes.ts";
import { atLeast0, type Given, isNumber, records, str } from "./fields.ts";

/** The server has taken the text of one piece of a meeting. */
export function takenIn({ rev, live }: Given): SegmentAnswer {
  return {
    ...(isNumber(rev) && { rev }),
    ...(isRecord(live) && live.allowed === true && { nextPassInMs: atLeast0(live.nextPassInMs) }),
  };
}

/** The server has heard a piece's sound. */
export function heardIn(given: Given): SegmentAck {
  const { segment, applied } = given;
  return {
    ...takenIn(given),
    ...(isRecord(segment) &&
      Array.isArray(segment.lines) && {
        segment: {
          lines: records(segment.lines)
            .map(({ t, text }) => ({ t: atLeast0(t), text: str(text, 20_000).replace(/\s+/g, " ").trim() }))
            .filter(({ text }) => text),
          lang: str(segment.lang, 8),
        },
      }),
    applied: applied !== false,
  };
}

/** How much of a whole recording the server has. */
export function uploadIn({ state, received, chunkMaxBytes }: Given): RecordingUpload {
  return {
    state: str(state, 20),
    received: Math.trunc(atLeast0(received)),
    chunkMaxBytes: atLeast0(chunkMaxBytes),
  };
}
