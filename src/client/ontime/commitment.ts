import type { Commitment } from "../api/commitment-shapes.ts";

/** A task in one of these states is still to be done. */
export const OPEN: readonly Commitment["status"][] = ["proposed", "scheduled", "snoozed"];
/** The kinds that the server can draft a mail for. */
export const DRAFT_KINDS: readonly Commitment["kind"][] = ["send", "follow_up"];
export const DISMISS_REASONS = ["not_mine", "not_a_task", "not_needed"] as const;

/** What an item added here is called until the server has answered. */
const LOCAL = "local-";
export const localId = (opId: string): string => LOCAL + opId.slice(0, 36);
export const isLocal = (id: string): boolean => id.startsWith(LOCAL);
