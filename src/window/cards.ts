import type { CardActions, DrawnCard, UiState } from "../ui/index.ts";
import type { Shown, Takes, WindowContext } from "./context.ts";
import { unbuilt } from "./unbuilt.ts";

export type Cards = {
  actions: Takes<keyof CardActions>;
  state(shown: Shown): Pick<UiState, "cardAck" | "cardFailed">;
  forget(): void;
  /** The cards to draw of a server's list, with what the person has answered. */
  cardsView(cards: unknown, meetingId: string): DrawnCard[];
  /** Sends every answer that is still held for an undo; answers how many there were. */
  flushCards(): number;
  /** The same, and waits a moment for the answers on their way. */
  flushAndWait(): Promise<void>;
  /** Somebody is signed in, or the connection is back: what is owed goes. */
  sendOwed(): void;
};

/** The cards that the server drives, and the answers to them. */
export function createCards(_context: WindowContext): Cards {
  return {
    actions: unbuilt(),
    state: () => ({ cardAck: [], cardFailed: [] }),
    forget() {},
    cardsView: () => [],
    flushCards: () => 0,
    flushAndWait: async () => {},
    sendOwed() {},
  };
}
