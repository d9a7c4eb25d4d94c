import { isRecord } from "../../base/is-record.ts";
import { recordIn } from "../answers/fields.ts";

/**
 * What a failed card answer means:
 * - offline: no connection, no session or no version that the server takes just now; the answer waits as long as it takes
 * - gone: the card is no longer there, so nothing is owed
 * - retry: a passing fault
 * - refused: the server said no
 */
type CardFailure =
  | { kind: "offline" }
  | { kind: "gone" }
  | { kind: "retry"; code: string }
  | { kind: "refused"; code: string };

export function cardFailure(error: unknown): CardFailure {
  const { code, status, details } = recordIn(error);
  if (
    ["network", "offline", "aborted", "unauthorized", "upgrade_required"].includes(String(code)) ||
    status === 401
  )
    return { kind: "offline" };
  if (status === 404 || status === 410) return { kind: "gone" };
  if (code === "timeout") return { kind: "retry", code };
  if (typeof status !== "number" || status < 400) return { kind: "refused", code: "other" };
  const isInProgress = status === 409 && isRecord(details) && details.reason === "in_progress";
  const kind = status >= 500 || status === 429 || isInProgress ? "retry" : "refused";
  return { kind, code: `http_${status}` };
}
