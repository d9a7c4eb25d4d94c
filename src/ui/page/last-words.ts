import type { UiState } from "../state/ui-state.ts";
import { cardsOf } from "../views/card-set.ts";
import { openEntries } from "../views/live-cards.ts";
import type { Place } from "./keep-place.ts";
import type { Page } from "./page.ts";

type Needs = Pick<Page, "ui" | "send"> & {
  place: Pick<Place, "unsentWords">;
  /** The cards as this window shows them. */
  filterState(state: UiState): UiState;
};

/** Whoever types an owner into a task and lets the meeting end means it: the task goes into the minutes with it. */
export function createLastWords({ ui, send, place, filterState }: Needs) {
  const told = new Set<string>();

  /** The page still shows the state before. */
  return (before: UiState | null, { live: now }: UiState): void => {
    const live = before && filterState(before).live;
    if (!live) return;
    const isGone = now?.meetingId !== live.meetingId;
    const isFurther = now?.status !== "recording" && now?.status !== live.status;
    // The minutes are begun once all is transcribed; until they are there, the cards can still be changed.
    if (!isGone && !isFurther) return;
    const open = new Set((cardsOf(live) ?? openEntries(live.needsAction, ui)).map(({ id }) => id));
    for (const [actionId, edits] of place.unsentWords()) {
      const answer = { meetingId: live.meetingId, actionId, decision: "confirm", edits } as const;
      const key = JSON.stringify(answer);
      if (!open.has(actionId) || told.has(key)) continue;
      told.add(key);
      send("action", answer);
    }
  };
}
