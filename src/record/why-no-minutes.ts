import { UNREAD } from "../words/missing-transcript.ts";
import type { MeetingRecord } from "./meeting-record.ts";

/** These texts are stored in the meeting, compared and translated when drawn: never reword them. */
export const NOBODY_HERE = {
  SIGNED_OUT: "Sign in to Kavo to create minutes.",
  SIGNIN:
    "Sign in to get the minutes of this meeting. Your first meeting works without an account; this one needs one. The recording is kept on this computer.",
} as const;

type WhyNoMinutes =
  /** The meeting's organisation holds them back, or nobody knows which one that is. */
  | "a yes"
  /** A sign-in. */
  | "a person"
  | "the connection"
  | "the speech engine"
  | "too little said"
  /** The server won't write them, or not now. */
  | "refused";

/** What a meeting that is over lacks for its minutes; undefined where it has them, or they are on their way. */
export function whyNoMinutes(
  meeting: Pick<MeetingRecord, "status" | "summary" | "pending" | "finishRetry" | "error" | "errorCode">,
): WhyNoMinutes | undefined {
  const { status, summary, pending, finishRetry, errorCode, error } = meeting;
  if (status !== "done" || summary) return undefined;
  if (pending) return "a yes";
  if (finishRetry) return "the connection";
  if (errorCode === "not_enough_speech") return "too little said";
  // A sentence about sound that could not be read may follow.
  if (Object.values(NOBODY_HERE).some((text) => error.startsWith(text))) return "a person";
  return error.search(UNREAD) === 0 ? "the speech engine" : "refused";
}
