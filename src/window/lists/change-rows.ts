import type { SharedInfo } from "../../client/index.ts";
import type { WindowContext } from "../context.ts";

/** What the rows of all lists have in common: Home's, the search's, the meetings list's and its series'. */
export type AnyRow = { id: string; shared?: SharedInfo };
/** Answers the row as it is now, or null when it has gone. */
export type ChangeRow = <Row extends AnyRow>(row: Row) => Row | null;

/** Changes a meeting wherever the window holds it, and wherever a saved list names it. */
export function changeRows({ slices }: WindowContext, change: ChangeRow): void {
  slices.home.changeRows(change);
  slices.meetingsList.changeRows(change);
}

/** Takes meetings out of every list. */
export const dropRows = (context: WindowContext, isGone: (row: AnyRow) => boolean): void =>
  changeRows(context, (row) => (isGone(row) ? null : row));

/** A page of rows after a change; what has gone counts no more. */
export function changedPage<Row extends AnyRow, Page extends { items: Row[]; total?: number | null }>(
  page: Page,
  change: ChangeRow,
): Page {
  const items = page.items.flatMap((row) => change(row) ?? []);
  const gone = page.items.length - items.length;
  return { ...page, items, ...(page.total && { total: Math.max(0, page.total - gone) }) };
}
