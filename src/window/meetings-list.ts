import type { BackfillView, ListRow, MeetingsActions, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type MeetingsList = {
  actions: Takes<keyof MeetingsActions>;
  state(shown: Shown): Pick<UiState, "meetings">;
  forget(): void;
  /** Reads the first page again without a word, one read at a time. */
  mlRefresh(): Promise<void>;
  /** Saves the list as it stands for the next start. */
  cacheSave(): void;
  /** The rows in memory, those of opened series too. */
  rows(): ListRow[];
  /** Earlier meetings on their way up to the account. */
  backfill(): BackfillView | null;
};

/** The list of all meetings, and their deletion. */
export function createMeetingsList(_context: WindowContext): MeetingsList {
  return {
    actions: { ...unbuilt(), "meetings:open": () => undefined },
    state: () => ({ meetings: null }),
    forget() {},
    mlRefresh: async () => {},
    cacheSave() {},
    rows: () => [],
    backfill: () => null,
  };
}
