/** Why a recorded meeting has no transcript yet. Stored in the meeting and compared by equality: never reword them. */
export const WAIT_TEXT =
  "Speech package still downloading. The recording is kept and transcribed when it finishes.";
/** Stands after the reason why nothing is being downloaded. */
const KEPT_TEXT = "The recording is kept and transcribed once the package is there.";
export const BROKEN_TEXT =
  "The speech engine could not start on this computer. The recording is kept and transcribed as soon as it starts.";
/** Said of a finished meeting whose transcript lacks some parts. */
export const unreadText = (parts: number): string =>
  `${parts === 1 ? "One part" : `${parts} parts`} of the recording could not be transcribed. Regenerate tries again.`;
/** Finds that sentence in a document. Without \b each digit of a long number would be tried as its beginning. */
export const UNREAD =
  /(?:One part|\b\d+ parts) of the recording could not be transcribed\. Regenerate tries again\./;

/** What is said of a meeting that waits for its transcript. While nothing can be downloaded, the package's own line says why. */
export const waitLines = (wait: string, engine: { state?: string; text?: string }): string[] =>
  wait === WAIT_TEXT && (engine.state === "no-space" || engine.state === "missing")
    ? [engine.text ?? "", KEPT_TEXT]
    : [wait];
