import { lineOf } from "../base/model-text.ts";
import type { ActionItem, MeetingRecord } from "../record/index.ts";
import { folderOf } from "./documents.ts";
import type { MinutesStore } from "./store.ts";
import { writeFiles } from "./write-files.ts";

/** Ticks a task of the minutes, or unticks it. The files change where they lie. */
export function setTodo(
  store: Pick<
    MinutesStore,
    "load" | "saveQuietly" | "saveWithFiles" | "exportMeeting" | "writeDoc" | "bringsFolder" | "dir"
  >,
  id: string,
  index: number,
  on: boolean,
): MeetingRecord {
  const meeting = store.load(id);
  const wasDue = meeting.exportDue;
  meeting.todo = { ...meeting.todo, [index]: Boolean(on) };
  store.saveWithFiles(meeting, {
    emit: false,
    write() {
      const folder = wasDue ? undefined : folderOf(meeting);
      if (!folder) return store.exportMeeting(meeting);
      meeting.exportDir = folder;
      writeFiles(store, folder, meeting);
      delete meeting.exportDue;
      store.saveQuietly(meeting);
    },
  });
  return meeting;
}

/** New minutes name their tasks in an order of their own: a tick stays with its task. */
export function carriedTicks(
  todo: Record<string, boolean> | undefined,
  before: readonly ActionItem[],
  after: readonly ActionItem[],
): Record<string, boolean> {
  const wordsOf = (item: ActionItem) => lineOf(item.task).toLowerCase();
  const done = before.flatMap((item, i) => (todo?.[i] ? [wordsOf(item)] : []));
  return Object.fromEntries(
    after.flatMap((item, i) => {
      const at = done.indexOf(wordsOf(item));
      if (at < 0) return [];
      done.splice(at, 1);
      return [[i, true]];
    }),
  );
}
