import type { UiState } from "../state/ui-state.ts";
import { cardsOf } from "../views/card-set.ts";
import { openEntries } from "../views/live-cards.ts";
import type { Place } from "./keep-place.ts";
import type { Page } from "./page.ts";

type Needs = Pick<Page, "ui" | "send"> & {
  place: Pick<Place, "takeUnsent">;
  /** The cards as this window shows them. */
  filterState(state: UiState): UiState;
};

/** Whoever types an owner into a task and lets the meeting end means it: the task goes into the minutes with it. */
export function createLastWords({ ui, send, place, filterState }: Needs) {
  /** The page still shows the state before. */
  return (before: UiState | null, next: UiState): void => {
    const live = before && filterState(before).live;
    if (!live || live.meetingId === next.live?.meetingId) return;
    const open = new Set((cardsOf(live) ?? openEntries(live.needsAction, ui)).map(({ id }) => id));
    for (const [actionId, edits] of place.takeUnsent())
      if (open.has(actionId))
        send("action", { meetingId: live.meetingId, actionId, decision: "confirm", edits });
  };
}
