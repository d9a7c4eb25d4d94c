import { recordIn } from "../answers/fields.ts";

/** What diagnostics and the window learn of a failure: a short word, never the message. */
export function shortCode(error: unknown): string {
  const { code, status } = recordIn(error);
  const word = String(code || (status && `http_${status}`) || "");
  return (
    word
      .toLowerCase()
      .replace(/[^a-z0-9_]+/g, "_")
      .slice(0, 32) || "failed"
  );
}

/** The server doesn't know what was asked for; one from before On Time knows none of it. */
export function isUnknown(error: unknown): boolean {
  const { code, status } = recordIn(error);
  return code === "not_found" || status === 404;
}
