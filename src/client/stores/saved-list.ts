import { isRecord } from "../../base/is-record.ts";
import { records, str, textOrNull } from "../mapping/field-rules.ts";

/** A page of the Meetings list as it is kept on disk: what its rows show, never minutes. */
export type SavedList = {
  items: SavedRow[];
  nextCursor: string | null;
  total: number;
  totalRows: number;
  facets: { months: { month: string; count: number }[]; people: { name: string; count: number }[] };
  /** The opened series. */
  expanded: Record<string, { items: SavedRow[] }>;
  savedAt: number;
};

export type SavedRow = {
  id: string;
  title: string;
  startedAt: string | null;
  decisionLine: string | null;
  orgId: string | null;
  openActions: number;
  elapsed: number;
  pending: string | null;
  status: string | null;
  deviceId: string | null;
  /** Without the sharer's address. */
  shared?: { by: { name: string }; at: string | null; access: "read"; filedOrgId: string | null };
  series?: { id: string; count: number; firstStartedAt: string | null };
};

const MAX_ROWS = 120;

export function savedList(given: Record<string, unknown>): SavedList {
  const items = rowsOf(given.items, MAX_ROWS);
  const facets = isRecord(given.facets) ? given.facets : {};
  return {
    items,
    // The list can't go on from a cursor that lies behind rows that were not kept.
    nextCursor: items.length === MAX_ROWS ? null : textOrNull(given.nextCursor, 400),
    total: count(given.total),
    totalRows: count(given.totalRows),
    facets: {
      months: records(facets.months)
        .filter(({ month }) => typeof month === "string" && /^\d{4}-\d{2}$/.test(month))
        .slice(0, 240)
        .map((entry) => ({ month: entry.month as string, count: count(entry.count) })),
      people: records(facets.people)
        .filter(({ name }) => typeof name === "string")
        .slice(0, 40)
        .map((entry) => ({ name: str(entry.name, 120), count: count(entry.count) })),
    },
    expanded: Object.fromEntries(
      Object.entries(isRecord(given.expanded) ? given.expanded : {})
        .slice(0, 10)
        .flatMap(([id, series]) =>
          isRecord(series) && Array.isArray(series.items)
            ? [[id.slice(0, 64), { items: rowsOf(series.items, 60) }]]
            : [],
        ),
    ),
    savedAt: count(given.savedAt),
  };
}

function rowsOf(list: unknown, most: number): SavedRow[] {
  return records(list)
    .filter(({ id }) => typeof id === "string")
    .slice(0, most)
    .map(rowOf);
}

function rowOf(row: Record<string, unknown>): SavedRow {
  const { shared, series } = row;
  return {
    id: str(row.id, 64),
    title: textOrNull(row.title, 200) ?? "",
    startedAt: textOrNull(row.startedAt, 40),
    decisionLine: textOrNull(row.decisionLine, 400),
    orgId: textOrNull(row.orgId, 64),
    openActions: count(row.openActions),
    elapsed: count(row.elapsed),
    pending: textOrNull(row.pending, 20),
    status: textOrNull(row.status, 20),
    deviceId: textOrNull(row.deviceId, 64),
    ...(isRecord(shared) &&
      isRecord(shared.by) && {
        shared: {
          by: { name: textOrNull(shared.by.name, 80) ?? "" },
          at: textOrNull(shared.at, 40),
          access: "read" as const,
          filedOrgId: textOrNull(shared.filedOrgId, 64),
        },
      }),
    ...(isRecord(series) &&
      typeof series.id === "string" && {
        series: {
          id: str(series.id, 64),
          // A series has at least two meetings.
          count: count(series.count) || 2,
          firstStartedAt: textOrNull(series.firstStartedAt, 40),
        },
      }),
  };
}

const count = (value: unknown) => (Number.isFinite(value) ? (value as number) : 0);
