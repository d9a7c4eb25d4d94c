/*
 * Sorts tasks into headings by comparing their due time with the starts of days counted from
 * `now`. Empty headings are left out, and the rest keep the order of `GROUPS`, because the map is
 * filled from it first.
 */
import type { Commitment } from "../api/commitment-shapes.ts";
import { OPEN } from "./commitment.ts";
import { dueMs, startOfDay } from "./times.ts";

const GROUPS = ["overdue", "today", "tomorrow", "week", "later", "nodate"] as const;
export type Group = (typeof GROUPS)[number];

function groupOf(item: Commitment, now: number): Group {
  const due = dueMs(item);
  if (due === null) return "nodate";
  // An hour of today that has passed is not overdue yet.
  if (due < startOfDay(now)) return OPEN.includes(item.status) ? "overdue" : "today";
  if (due < startOfDay(now, 1)) return "today";
  if (due < startOfDay(now, 2)) return "tomorrow";
  // On a Wednesday, next Tuesday still falls under `week`, and next Wednesday is `later`.
  return due < startOfDay(now, 7) ? "week" : "later";
}

/** The person's own tasks under Home's headings: the open ones, and what was done today. */
export function groupUpcoming(
  items: readonly (Commitment | null | undefined)[],
  now: number,
): { key: Group; items: Commitment[] }[] {
  const shown = new Map<Group, Commitment[]>(GROUPS.map((key) => [key, []]));
  for (const item of items) {
    if (!item || item.ownerKind === "other") continue;
    // A done task without `doneAt` parses to NaN, fails the comparison and isn't shown.
    const isDoneToday = item.status === "done" && Date.parse(item.doneAt ?? "") >= startOfDay(now);
    if (isDoneToday) shown.get("today")!.push(item);
    else if (OPEN.includes(item.status)) shown.get(groupOf(item, now))!.push(item);
  }
  return [...shown].flatMap(([key, group]) =>
    group.length > 0 ? [{ key, items: group.sort(inOrder) }] : [],
  );
}

function inOrder(a: Commitment, b: Commitment): number {
  // Done tasks go last, then the earliest due first, undated ones at the end; the id settles ties.
  const isDone = (item: Commitment) => Number(item.status === "done");
  const due = (item: Commitment) => dueMs(item) ?? Number.MAX_VALUE;
  return isDone(a) - isDone(b) || due(a) - due(b) || a.id.localeCompare(b.id);
}
