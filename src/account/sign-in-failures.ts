import type { LogFields } from "../base/log.ts";

const SAID: Record<string, string> = {
  network: "The server could not be reached.",
  timeout: "The server did not answer in time.",
  browser_timeout: "The sign-in in the browser took too long. Try again.",
  browser_failed: "The browser could not be opened.",
  denied: "The sign-in was cancelled in the browser.",
  provider_unavailable: "This sign-in is not available right now. Try the other one, or try again later.",
};

/** What a failed sign-in tells where no window says it; nothing when the person gave it up. */
export function signInFailure(error: unknown): { text: string | undefined; fields: LogFields } {
  const { code } = (error ?? {}) as { code?: unknown };
  const known = typeof code === "string" ? code : "internal";
  const text = SAID[known] ?? "The server did not accept this sign-in. Try again.";
  return { text: known === "aborted" ? undefined : text, fields: { code: known } };
}
