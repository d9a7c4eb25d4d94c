import type { RewriteFailure } from "../words/rewrite-failed.ts";

/** The line at the top of the screen after a rewrite that failed, and how long it stays. */
export type FailureLine = [reason: RewriteFailure, ms: number];

export const UNCHANGED: FailureLine = ["unchanged", 3500];
const NO_ANSWER: FailureLine = ["noModel", 3500];

const SAY: Record<string, FailureLine> = {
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

/** For a rewrite that gave no text. */
export const failureLine = (why: string): FailureLine =>
  Object.hasOwn(SAY, why) ? SAY[why]! : ["nothing", 1800];

/** For a text that couldn't be put into the field. `copied`: it lies on the clipboard instead. */
export function unwrittenLine(why: string, copied: boolean, isSelection: boolean): FailureLine {
  // Then nobody is told to select all and paste: that would lose what stands around a selection, or was typed since.
  const mayHoldMore = isSelection || why === "changed" || why === "timeout";
  if (copied) return [mayHoldMore ? "pasteIt" : "refusedCopied", 7000];
  return why === "unchanged" ? ["refused", 7000] : ["notPutBack", 3500];
}
