import type { ServerCard } from "./card-shape.ts";

/**
 * Whether an answer takes its card out of the list, so that Undo is offered, and where the card flies to: the trailing
 * edge ("t") or the leading one ("l"). Null: the card stays.
 */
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
