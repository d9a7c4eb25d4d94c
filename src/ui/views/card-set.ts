import type { ServerCard } from "../../cards/card-shape.ts";
import { parseCards } from "../../cards/parse-cards.ts";
import type { DrawnCard } from "../state/index.ts";
import type { CardOptions } from "./cards.ts";
import { nowOf } from "./shared-pieces.ts";
import { rows, str, type Ui } from "./toolkit.ts";

/** The server's cards of a meeting: those that wait for an answer stand in the panel, the others in the timeline. */
export type CardSet = {
  cards: ServerCard[];
  /** Opened here after they had been folded. */
  reopened: ReadonlySet<string>;
  /** The one card that may speak loudest. */
  strong: string | null;
};

const PANEL_TYPES = ["decision", "task", "link_question"];
export const isPanelCard = (card: ServerCard): boolean => PANEL_TYPES.includes(card.type);

/** Null from a server that sends none: the window then draws cards of its own. */
export const cardsOf = ({ cards }: { cards?: DrawnCard[] }): DrawnCard[] | null =>
  Array.isArray(cards) ? cards : null;

export function cardSet(raw: DrawnCard[]): CardSet {
  const { cards } = parseCards(raw);
  const strong = cards.find((card) => card.style.emphasis === "strong" && card.state !== "gone");
  const reopened = rows(raw).filter((card) => card.reopened === true);
  return { cards, reopened: new Set(reopened.map((card) => str(card.id))), strong: strong?.id ?? null };
}

/** How one card of the set is drawn in its place. */
export const cardOpts = (
  set: CardSet,
  card: ServerCard,
  ui: Ui,
  place: Pick<CardOptions, "where" | "readOnly" | "print" | "depth" | "native"> & { meetingId: unknown },
): CardOptions => ({
  ...place,
  meetingId: str(place.meetingId),
  demote: card.style.emphasis === "strong" && card.id !== set.strong,
  menu: ui.cardMenu ?? null,
  reopened: set.reopened.has(card.id),
  now: nowOf(ui),
});
