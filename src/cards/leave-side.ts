import type { ServerCard } from "./card-shape.ts";

/** Where a card goes after an answer: towards the trailing edge, the leading edge, or nowhere. */
export type LeaveSide = "t" | "l" | null;

export function leaveSide(
  card: Partial<Pick<ServerCard, "swipe" | "actions" | "blocks">> | null | undefined,
  actionId: string,
  undo = false,
): LeaveSide {
  if (undo || !card) return null;
  const { swipe, actions = [], blocks = [] } = card;
  if (swipe?.negative.action === actionId) return "l";
  if (swipe?.positive.action === actionId) return "t";
  const action = actions.find(({ id }) => id === actionId);
  if (!action) return blocks.some((block) => block.t === "choices" && block.id === actionId) ? "t" : null;
  if (action.do === "dismiss" || action.do === "snooze") return "l";
  return action.do === "answer" && !action.toggle ? "t" : null;
}
