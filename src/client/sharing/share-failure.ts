import { recordIn } from "../answers/fields.ts";

/** The choice "Shared with me" in the organisation menu. */
export const SHARED = "shared";

/** The share sheet's line for a call that failed. */
export function errorKey(error: unknown) {
  const { code, reason, field } = factsOf(error);
  if (code === "forbidden" && reason === "outside_off") return "outsideOff";
  if (code === "conflict" && reason === "share_limit") return "meetingLimit";
  if (code === "rate_limited" && reason === "share_daily") return "dailyLimit";
  if (code === "bad_request" && reason === "self") return "selfShare";
  if (code === "bad_request" && field === "email") return "invalidEmail";
  return "shareFailed";
}

/** What diagnostics may know of it: one fixed word, never a name, an address or a title. */
export function diagCode(error: unknown): string {
  const { code, reason } = factsOf(error);
  const isToken = (value: unknown) => typeof value === "string" && /^[a-z][a-z0-9_]{0,31}$/.test(value);
  return String([reason, code].find(isToken) ?? "other");
}

/** The server checks again: this only spares the person a wait. */
export function looksLikeEmail(text: unknown): boolean {
  if (typeof text !== "string" || text.length > 254) return false;
  return /^[^\s@<>()[\]\\,;:"]+@[^\s@<>()[\]\\,;:"]+\.[^\s@<>()[\]\\,;:".]{2,}$/.test(text.trim());
}

function factsOf(error: unknown): Record<"code" | "reason" | "field", unknown> {
  const { code, details } = recordIn(error);
  const { reason, field } = recordIn(details);
  return { code, reason, field };
}
