import { ApiError } from "../api/api-error.ts";

const PASSING = [
  "network",
  "timeout",
  "internal",
  "not_ready",
  "rate_limited",
  "service_unavailable",
  "model_unavailable",
  // The next version sends it.
  "upgrade_required",
];

/** Whether the same call may succeed later. A changed session doesn't pass: its caller decides. */
export function isPassing(error: unknown): boolean {
  return error instanceof ApiError && (PASSING.includes(error.code) || error.status >= 500);
}
