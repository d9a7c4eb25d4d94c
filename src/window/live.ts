import type { MeetingRecord } from "../record/index.ts";
import type { LiveActions, LiveBadge, LiveNowCard, LiveScreenView, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

/** What tells whether a row's meeting is in progress somewhere. */
export type LiveRow = {
  id: string;
  status?: string | null;
  paused?: boolean;
  deviceId?: string | null;
  elapsed?: number;
};

export type Live = {
  actions: Takes<keyof LiveActions>;
  state(shown: Shown): Pick<UiState, "live">;
  forget?(): void;
  liveView(meeting: MeetingRecord): LiveScreenView;
  /** Home's cards of the meetings that other devices record. */
  liveNowView(): LiveNowCard[];
  /** The mark of a row whose meeting is in progress; null for any other. */
  liveRowOf(row: LiveRow): LiveBadge | null;
  /** Rows with their marks. */
  withLiveAll<Row extends LiveRow>(rows: Row[]): (Row & { live?: LiveBadge })[];
  /** The line under minutes that a long silence ended. */
  silenceHintOf(meeting: MeetingRecord): string | null;
  /** The line under minutes whose microphone never came back. */
  stoppedNoteOf(meeting: MeetingRecord): string | null;
};

export function createLive(_context: WindowContext): Live {
  return {
    actions: unbuilt(),
    state: () => ({ live: null }),
    liveView: () => {
      throw new Error("There is no live screen yet.");
    },
    liveNowView: () => [],
    liveRowOf: () => null,
    withLiveAll: (rows) => rows,
    silenceHintOf: () => null,
    stoppedNoteOf: () => null,
  };
}
