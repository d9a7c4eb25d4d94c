/** What people are told about recording others: before their first meeting ("first"), or to read it again. */
export type RecordNotice = { mode: "first" | "read" };

/** End can still be taken back. */
export type EndingView = { ms: number; elapsedMs: number; secondsLeft: number };

export type RecordingActions = {
  "record:start": undefined;
  /** `now`: without the seconds in which End can be taken back. */
  "record:stop": { now?: boolean } | undefined;
  "record:undoEnd": undefined;
  "notice:open": undefined;
  "notice:close": undefined;
  "notice:confirm": undefined;
  "link:open": { to: "privacy" };
  "active:continue": { id: string };
  "active:end": { id: string };
};
