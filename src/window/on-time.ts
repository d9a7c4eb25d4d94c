import type { MeetingView, OnTimeActions, OnTimeSettings, UiState, UpcomingView } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type OnTimeSlice = {
  actions: Takes<keyof OnTimeActions>;
  state(shown: Shown): Pick<UiState, "otDraft">;
  forget(): void;
  /** Minutes with the tasks that were found in them. */
  withReminders(minutes: MeetingView): MeetingView;
  /** Home's list; undefined while there are no reminders for this account. */
  upcomingView(): UpcomingView | undefined;
  settingsView(): OnTimeSettings | undefined;
  /** Reads the account's tasks again, one read at a time. */
  otRefresh(): Promise<void>;
  /** The mark of a setting that could not be saved. */
  clearFailure(): void;
};

/** What the person has promised, and its reminders. */
export function createOnTimeSlice(_context: WindowContext): OnTimeSlice {
  return {
    actions: unbuilt(),
    state: () => ({}),
    forget() {},
    withReminders: (minutes) => minutes,
    upcomingView: () => undefined,
    settingsView: () => undefined,
    otRefresh: async () => {},
    clearFailure() {},
  };
}
