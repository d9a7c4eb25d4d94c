import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingListRow } from "../../record/index.ts";
import type { Commitment } from "../api/commitment-shapes.ts";

type Row = Readonly<MeetingListRow>;
type Task = Pick<Commitment, "meetingId" | "text">;

/** Where a reminder's task stands in the minutes that it comes from: both are done, or open, together. */
export function createTasksInMinutes(store: Pick<Meetings, "rows" | "load" | "setTodo">) {
  /** By the server's ids. Tasks are listed many times a second while a meeting records. */
  let meetings = new Map<string | undefined, Row>();
  let version: number | undefined;
  /** Each change of a meeting makes it a new row. */
  const known = new WeakMap<Row, ReadonlySet<string>>();

  function rowOf(meetingId: string | null | undefined): Row | undefined {
    if (version !== store.rows.version()) {
      version = store.rows.version();
      meetings = new Map(store.rows.values().map((row) => [row.server?.id, row]));
    }
    return meetingId ? meetings.get(meetingId) : undefined;
  }

  function tickedIn({ id }: Row): ReadonlySet<string> {
    const { summary, todo } = attempt(() => store.load(id)) ?? {};
    const ticked = summary?.actionItems.filter((_, index) => todo?.[index]) ?? [];
    return new Set(ticked.map(({ task }) => task));
  }

  return {
    /** The task is ticked off in its minutes. */
    isTicked({ meetingId, text }: Task): boolean {
      const row = rowOf(meetingId);
      if (!row) return false;
      const ticked = known.get(row) ?? tickedIn(row);
      known.set(row, ticked);
      return ticked.has(text);
    },
    /** The server may only say so much later. */
    tick({ meetingId, text }: Task, isDone: boolean): void {
      const row = rowOf(meetingId);
      const { summary, todo } = (row && attempt(() => store.load(row.id))) ?? {};
      const index = summary?.actionItems.findIndex(({ task }) => task === text) ?? -1;
      if (row && index >= 0 && Boolean(todo?.[index]) !== isDone) store.setTodo(row.id, index, isDone);
    },
  };
}

export type TasksInMinutes = ReturnType<typeof createTasksInMinutes>;
