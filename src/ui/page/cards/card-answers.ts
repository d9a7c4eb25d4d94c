import type { LeaveSide } from "../../../cards/leave-side.ts";
import type { DrawnCard } from "../../state/cards.ts";
import type { UiState } from "../../state/ui-state.ts";

/** How long a card stays hidden for an answer that nobody took. */
const HIDE_MS = 15_000;
/** How long an undone card is drawn from here at most. */
const BACK_MS = 3000;

/** The edge over which a card leaves and comes back: the trailing one ("t") or the leading one ("l"). */
export type Side = NonNullable<LeaveSide>;
type ListName = "live" | "meeting";
/** Where a card stood when it was answered. */
export type CardPlace = { list: ListName; index: number; card: DrawnCard };

/**
 * Which of the server's cards this window leaves out, or puts back, before the application has said so: an answered
 * card is gone at once, and an undone one is there again at once.
 */
export function createCardAnswers(now: () => number) {
  const hides = new Map<string, { key: string; at: number }>();
  /** Undone cards, drawn from here until the application's state holds them again. */
  const back = new Map<string, { place: CardPlace; at: number; states: number }>();
  /** Cards that fly in with the next drawing, from this side. */
  const returns = new Map<string, Side>();
  const failuresSeen = new Set<string>();

  return {
    isHidden: (id: string) => hides.has(id),
    hide(id: string, key: string): void {
      back.delete(id);
      hides.set(id, { key, at: now() });
    },
    /** A card without a place comes back with the application's own state. */
    putBack(id: string, side: Side, place: CardPlace | null): void {
      hides.delete(id);
      if (place) back.set(id, { place, at: now(), states: 0 });
      returns.set(id, side);
    },
    takeReturns(): [id: string, side: Side][] {
      const now = [...returns];
      returns.clear();
      return now;
    },
    /** Follows the application's new state; true when it tells of an answer that has failed for good. */
    follow(state: UiState): boolean {
      const taken = new Set(state.cardAck);
      for (const [id, { key, at }] of hides) if (taken.has(key) || now() - at >= HIDE_MS) hides.delete(id);
      for (const [id, undone] of back) {
        undone.states++;
        // The second state was made after the undo was heard: a card that it still lacks was dropped by the server.
        if (placeOf(state, id) || undone.states >= 2 || now() - undone.at >= BACK_MS) back.delete(id);
      }
      let failed = false;
      for (const { key, cardId, side } of state.cardFailed) {
        if (failuresSeen.has(key)) continue;
        failuresSeen.add(key);
        hides.delete(cardId);
        returns.set(cardId, side === "l" ? "l" : "t");
        failed = true;
      }
      return failed;
    },
    filterState(state: UiState): UiState {
      if (hides.size === 0 && back.size === 0) return state;
      const drawn = <Holder extends { cards?: DrawnCard[] } | null>(
        list: ListName,
        holder: Holder,
      ): Holder => {
        if (!holder?.cards) return holder;
        const cards = holder.cards.filter((card) => !hides.has(card.id));
        for (const [id, { place }] of back)
          if (place.list === list && !cards.some((card) => card.id === id))
            cards.splice(place.index, 0, place.card);
        return { ...holder, cards };
      };
      return { ...state, live: drawn("live", state.live), meeting: drawn("meeting", state.meeting) };
    },
  };
}

export function placeOf(state: UiState | null, id: string): CardPlace | null {
  for (const list of ["live", "meeting"] as const) {
    const cards = state?.[list]?.cards ?? [];
    const index = cards.findIndex((card) => card.id === id);
    if (index >= 0) return { list, index, card: cards[index]! };
  }
  return null;
}
