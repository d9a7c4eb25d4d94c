import type { MeetingRecord } from "../record/index.ts";
import type { DecisionActions, DecisionHistoryEntry, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Decisions = {
  actions: Takes<keyof DecisionActions>;
  state(shown: Shown): Pick<UiState, "dmUnlink">;
  forget(): void;
  /** The earlier decisions that a meeting's own repeat or change; null when there are none. */
  dmHistoryOf(meeting: MeetingRecord): DecisionHistoryEntry[] | null;
  /** The signed-in account as the files of owed answers name it. */
  dmUid(): string | null;
  /** Somebody is signed in, or the connection is back: what is owed goes. */
  dmRetryAll(): Promise<void>;
};

/** Links to earlier decisions, and "Not the same decision". */
export function createDecisions(_context: WindowContext): Decisions {
  return {
    actions: unbuilt(),
    state: () => ({}),
    forget() {},
    dmHistoryOf: () => null,
    dmUid: () => null,
    dmRetryAll: async () => {},
  };
}
