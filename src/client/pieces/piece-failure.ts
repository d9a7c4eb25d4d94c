import { NoAnswer } from "../../base/within.ts";
import { ApiError } from "../api/api-error.ts";

/** Why the server gave no text for a piece: the computer then reads the piece itself. */
export type FallbackReason =
  | "cancelled"
  | "timeout"
  | "offline"
  | "serverError"
  /** The server has no speech provider. */
  | "notConfigured"
  | "auth"
  | "rejected"
  | "tooLarge"
  | "rateLimited"
  /** The client rests after repeated trouble. */
  | "unhealthy"
  /** Neither a language nor its detection was asked for. */
  | "noLanguage";

export type PieceFailure = {
  why: FallbackReason;
  status: number;
  /** Worth another attempt: after so many milliseconds, or after the client's own pause. */
  again?: number | "soon";
  /** Two such failures in a row start a rest. */
  isUnwell?: true;
  /** How long the client sends nothing at all. */
  restMs?: number;
  /** The server takes no piece of this meeting any more. */
  isFinal?: true;
};

/** The longest wait that the server may ask for before a piece is better read here. */
const LONGEST_WAIT_S = 3;
const PASSING = new Set([408, 500, 502, 503, 504]);

export function judgeFailure(error: unknown): PieceFailure {
  if (error instanceof NoAnswer) return { why: "timeout", status: 0, isUnwell: true };
  if (!(error instanceof ApiError)) return { why: "serverError", status: 0, isUnwell: true };
  const { code, status, details } = error;
  if (code === "aborted") return { why: "cancelled", status };
  if (code === "timeout") return { why: "timeout", status, isUnwell: true };
  if (code === "network") return { why: "offline", status, isUnwell: true, again: "soon" };
  switch (status) {
    case 400:
      return { why: "rejected", status, isUnwell: true };
    case 401:
      return { why: "auth", status };
    case 403:
      return { why: "rejected", status, isFinal: true };
    case 404:
      // The meeting is still on its way to the server.
      return { why: "rejected", status, restMs: 5000 };
    case 409:
      return details?.reason === "language_locked"
        ? { why: "rejected", status }
        : { why: "rejected", status, isFinal: true };
    case 413:
      return { why: "tooLarge", status };
    case 429: {
      const waitS = Number(details?.retryAfterS) || 1;
      const restMs = waitS * 1000;
      return { why: "rateLimited", status, restMs, ...(waitS <= LONGEST_WAIT_S && { again: restMs }) };
    }
    case 501:
      return { why: "notConfigured", status, isFinal: true };
  }
  if (PASSING.has(status)) return { why: "serverError", status, isUnwell: true, again: "soon" };
  return status >= 500 ? { why: "serverError", status, isUnwell: true } : { why: "rejected", status };
}
