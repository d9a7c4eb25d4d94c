import type { RewriteFailure } from "../words/rewrite-failed.ts";

/** What is said of a rewrite that failed, and for how long. */
export type Said = [reason: RewriteFailure, ms: number];

export const UNCHANGED: Said = ["unchanged", 3500];
const NO_ANSWER: Said = ["noModel", 3500];

const SAY: Record<string, Said> = {
  untrusted: ["needsAccess", 6000],
  secure: ["isPassword", 2500],
  too_long: ["selectPart", 3500],
  signed_out: ["signIn", 3500],
  no_key: NO_ANSWER,
  limit: ["noModel", 6000],
  rejected: UNCHANGED,
  model: NO_ANSWER,
  timeout: NO_ANSWER,
};

/** Why nothing was rewritten. */
export const sayWhy = (why: string): Said => (Object.hasOwn(SAY, why) ? SAY[why]! : ["nothing", 1800]);

/** Why the rewrite doesn't stand in the field. `copied`: it lies on the clipboard instead. */
export function sayUnwritten(why: string, copied: boolean, isSelection: boolean): Said {
  // Then nobody is told to select all and paste: that would lose what stands around a selection, or was typed since.
  const mayHoldMore = isSelection || why === "changed" || why === "timeout";
  if (copied) return [mayHoldMore ? "pasteIt" : "refusedCopied", 7000];
  return why === "unchanged" ? ["refused", 7000] : ["notPutBack", 3500];
}
