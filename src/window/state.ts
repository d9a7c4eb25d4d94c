import { attempt } from "../base/attempt.ts";
import { type CapsuleState, capsuleState, type MeetingRecord } from "../record/index.ts";
import type { UiState } from "../ui/index.ts";
import type { WindowContext } from "./context.ts";

/**
 * All that the window shows now. Building it settles where the window stands, so minutes open by themselves here:
 * call it once for each state that is sent, and for nothing else.
 */
export function buildState(context: WindowContext): UiState {
  const { slices, screen } = context;
  const shown = slices.navigation.settle();
  const { me, current, view, minutes } = shown;
  const settings = slices.settings.state(shown);
  const { notice } = screen;
  return {
    v: 1,
    signedIn: me !== null,
    me,
    view,
    // The update card says it, and offers the way out.
    notice: notice?.code === "upgrade_required" && settings.update ? null : notice,
    activeMeeting: me && (attempt(() => capsuleOf(context, current)) ?? null),
    meeting:
      view === "meeting" && minutes
        ? { ...minutes, ...(minutes.id === screen.justEnded && { justEnded: true }) }
        : null,
    ...settings,
    ...slices.cards.state(shown),
    ...slices.decisions.state(shown),
    ...slices.signIn.state(shown),
    ...slices.signOut.state(shown),
    ...slices.onboarding.state(shown),
    ...slices.permissions.state(shown),
    ...slices.recording.state(shown),
    ...slices.live.state(shown),
    ...slices.recap.state(shown),
    ...slices.home.state(shown),
    ...slices.meetingsList.state(shown),
    ...slices.sharing.state(shown),
    ...slices.onTime.state(shown),
  };
}

/** The meeting that is active whatever the screen: the one in progress, or one that was left unfinished. */
function capsuleOf({ recovery, lang }: WindowContext, cur: MeetingRecord | null): CapsuleState | null {
  // Looking for those goes through the folder of all meetings: never while one records, many times a second.
  const recovered = cur ? [] : (attempt(recovery.list) ?? []);
  return capsuleState({ cur, recovered, lang: lang() });
}
