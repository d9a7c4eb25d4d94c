import { ApiError } from "../api/api-error.ts";

/** What a failed call means for the recording: it is dropped, waits for its account to sign in, or is sent again. */
type UploadFailure =
  | { kind: "drop"; code: string }
  | { kind: "signedOut" }
  | { kind: "held" }
  /** `waitMs` where the server says how long. */
  | { kind: "retry"; code: string; waitMs?: number }
  /** Nobody knows why: only so often. */
  | { kind: "refused"; code: "refused" };

const FINAL: Record<number, string> = { 403: "forbidden", 404: "not_found", 413: "too_large", 501: "off" };

export function judgeUploadFailure(error: unknown): UploadFailure {
  if (!(error instanceof ApiError)) return { kind: "refused", code: "refused" };
  const { code, status, details = {} } = error;
  if (["network", "timeout", "aborted"].includes(code)) return { kind: "retry", code };
  // The recording's account is no longer signed in.
  if (status === 401 || code === "unauthorized" || code === "session_changed") return { kind: "signedOut" };
  // Kept back on this side: whether for good is the gate's to say.
  if (code === "consent_required" && status === 0) return { kind: "held" };
  if (code === "consent_required" && status === 403) return { kind: "drop", code: "consent" };
  if (FINAL[status]) return { kind: "drop", code: FINAL[status] };
  // The server has the recording's meeting, but not its end yet.
  if (status === 409) return { kind: "retry", code: "conflict" };
  if (status === 429) {
    const seconds = Number(details.retryAfterS ?? 5) || 5;
    return { kind: "retry", code: "rate_limited", waitMs: Math.min(600, Math.max(1, seconds)) * 1000 };
  }
  // The next version sends it.
  if (code === "upgrade_required") return { kind: "retry", code };
  if (status === 408 || status >= 500) return { kind: "retry", code: "server" };
  return { kind: "refused", code: "refused" };
}
