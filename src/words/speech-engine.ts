/** Why a recorded meeting has no transcript yet. Stored in the meeting and compared by equality: never reword them. */
export const WAIT_TEXT =
  "Speech package still downloading. The recording is kept and transcribed when it finishes.";
export const BROKEN_TEXT =
  "The speech engine could not start on this computer. The recording is kept and transcribed as soon as it starts.";
/** What a finished meeting lacks. */
export const unreadText = (parts: number): string =>
  `${parts === 1 ? "One part" : `${parts} parts`} of the recording could not be transcribed. Regenerate tries again.`;
