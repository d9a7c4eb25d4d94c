/*
 * What is said of a meeting whose transcript, or a part of it, is missing. Never reword these sentences: meetings hold
 * them, where they are found again by the exact English, and so is their Arabic in `arabic.ts` and its table.
 */

/** The speech package isn't there yet. */
export const WAIT_TEXT =
  "Speech package still downloading. The recording is kept and transcribed when it finishes.";
/** Follows the reason why the package can't be downloaded now. */
const KEPT_TEXT = "The recording is kept and transcribed once the package is there.";
export const BROKEN_TEXT =
  "The speech engine could not start on this computer. The recording is kept and transcribed as soon as it starts.";
/** Said of a finished meeting whose transcript lacks some parts. */
export const unreadText = (parts: number): string =>
  `${parts === 1 ? "One part" : `${parts} parts`} of the recording could not be transcribed. Regenerate tries again.`;
/** Finds that sentence in a document. Without \b each digit of a long number would be tried as its beginning. */
export const UNREAD =
  /(?:One part|\b\d+ parts) of the recording could not be transcribed\. Regenerate tries again\./;

/** The lines for a meeting that waits. Where the package can't be downloaded, its own line takes the place of "still downloading". */
export const waitLines = (wait: string, engine: { state?: string; text?: string }): string[] =>
  wait === WAIT_TEXT && (engine.state === "no-space" || engine.state === "missing")
    ? [engine.text ?? "", KEPT_TEXT]
    : [wait];
