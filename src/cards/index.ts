export { ANSWER_ID, CARD_ID, CARD_TYPE } from "./card-fields.ts";
export type * from "./card-shape.ts";
export { plain } from "./card-text.ts";
export { leaveSide } from "./leave-side.ts";
export { parseCard, parseCards } from "./parse-cards.ts";
