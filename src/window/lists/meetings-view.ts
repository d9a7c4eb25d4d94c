import { type MeetingsView, type OpenSeries, SHARED } from "../../ui/index.ts";
import type { Shown, WindowContext } from "../context.ts";
import { cleanFilters, timesOf } from "./list-page.ts";
import type { createLocalRows } from "./local-rows.ts";

/** The list in memory: one part of all meetings, as far as it has been read. */
export type ListState = Omit<MeetingsView, "now" | "orgs" | "more"> & {
  /** How many of the meetings that only this computer has may show so far. */
  room: number;
  /** Which saved copy belongs to it. */
  key: string;
  nextCursor: string | null;
};

export const PAGE = 30;

export const EMPTY: ListState = {
  key: "",
  filters: cleanFilters(null),
  anchor: null,
  room: PAGE,
  status: "loading",
  items: [],
  facets: { months: [], people: [] },
  expanded: {},
  total: null,
  totalRows: null,
  nextCursor: null,
  loadingMore: false,
  moreFailed: false,
  refreshing: false,
  stale: false,
};

export const seriesOf = (given: Partial<OpenSeries>): OpenSeries => ({
  status: "ready",
  items: [],
  open: false,
  nextCursor: null,
  loadingMore: false,
  ...given,
});

/** What the page shows of the list: with the meetings that only this computer has, and the marks of those in progress. */
export function meetingsView(
  { clock, slices }: WindowContext,
  list: ListState,
  { me, local }: Pick<Shown, "me"> & { local: ReturnType<typeof createLocalRows> },
): MeetingsView {
  const { withLiveAll } = slices.live;
  const { key: _key, nextCursor: _cursor, room: _room, expanded, ...rest } = list;
  const { items, ...mixed } = withLocal(list, local, clock.now());
  const series = Object.entries(expanded).map(([id, one]) => [id, { ...one, items: withLiveAll(one.items) }]);
  return {
    ...rest,
    ...mixed,
    now: clock.now(),
    orgs: (me?.organisations ?? []).map(({ id, name, kind }) => ({ id, name, kind })),
    items: withLiveAll(items),
    expanded: Object.fromEntries(series),
  };
}

function withLocal(
  list: ListState,
  local: ReturnType<typeof createLocalRows>,
  now: number,
): Pick<MeetingsView, "items" | "more" | "total" | "totalRows" | "status" | "stale"> {
  const { filters, items, nextCursor, total, totalRows, status, stale, room } = list;
  const more = nextCursor !== null;
  // Only the server knows who took part, and what is shared.
  const isTheirs = filters.forMe || filters.person !== null || filters.orgId === SHARED;
  if (isTheirs || status === "loading") return { items, more, total, totalRows, status, stale };
  const part = { orgId: filters.orgId, ...timesOf(list, now), hasMore: more, most: room };
  const mixed = local.among(items, part);
  const withCount = (all: number | null) => (all === null ? null : all + mixed.count);
  const isFailed = status === "error" && mixed.items.length > 0;
  return {
    items: mixed.items,
    more: more || mixed.isCut,
    total: withCount(total),
    totalRows: withCount(totalRows),
    status: isFailed ? "ready" : status,
    stale: stale || isFailed,
  };
}
