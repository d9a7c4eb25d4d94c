import type { WindowUi } from "../state/window-ui.ts";

type List<Row> = { key: string; items: readonly Row[] };
/** `from`: the list to which the task belongs by now. */
type Placed<Row> = { key: string; items: { row: Row; from: string }[] };

/**
 * Lists of tasks with every row in the place that it had, so that a tick moves nothing under the pointer. What is new
 * comes below the others.
 */
export function inPlaces<Row>(
  lists: readonly List<Row>[],
  idOf: (row: Row) => string,
  places: WindowUi["places"] = {},
): Placed<Row>[] {
  const rows = new Map(
    lists.flatMap(({ key, items }) => items.map((row) => [idOf(row), { row, from: key }] as const)),
  );
  const keys = new Set([...Object.keys(places), ...lists.map(({ key }) => key)]);
  const take = (id: string) => {
    const found = rows.get(id);
    rows.delete(id);
    return found ?? [];
  };
  const kept = [...keys].map((key) => ({ key, items: (places[key] ?? []).flatMap(take) }));
  return kept.map(({ key, items }) => ({
    key,
    items: [...items, ...[...rows.values()].filter(({ from }) => from === key)],
  }));
}
