export { ANSWER_ID, CARD_ID, CARD_TYPE } from "./card-fields.ts";
export type * from "./card-shape.ts";
export { pick, plain } from "./card-text.ts";
export { type LeaveSide, leaveSide } from "./leave-side.ts";
export { type CardNote, parseCard, parseCards } from "./parse-cards.ts";
