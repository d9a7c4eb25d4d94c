import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingListRow } from "../../record/index.ts";
import type { Commitment } from "../api/commitment-shapes.ts";

type Row = Readonly<MeetingListRow>;

/** Tells whether a task is ticked off in its meeting's minutes, wherever somebody did that. */
export function createTickedTasks(store: Pick<Meetings, "rows" | "load">) {
  /** By the server's ids. Tasks are listed many times a second while a meeting records. */
  let meetings = new Map<string | undefined, Row>();
  let version: number | undefined;
  /** Each change of a meeting makes it a new row. */
  const known = new WeakMap<Row, ReadonlySet<string>>();

  function tickedIn(row: Row): ReadonlySet<string> {
    const { summary, todo } = attempt(() => store.load(row.id)) ?? {};
    const ticked = summary?.actionItems?.filter((_, index) => todo?.[index]) ?? [];
    return new Set(ticked.map(({ task }) => task));
  }

  return ({ meetingId, text }: Pick<Commitment, "meetingId" | "text">): boolean => {
    if (version !== store.rows.version()) {
      version = store.rows.version();
      meetings = new Map(store.rows.values().map((row) => [row.server?.id, row]));
    }
    const row = meetingId ? meetings.get(meetingId) : undefined;
    if (!row) return false;
    const ticked = known.get(row) ?? tickedIn(row);
    known.set(row, ticked);
    return ticked.has(text);
  };
}
