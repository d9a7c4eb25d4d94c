import { cutText } from "../base/cut-text.ts";
import type { Meetings } from "./meetings.ts";
import { tellRemote } from "./remote.ts";

export function rename(store: Meetings, id: string, title: string): void {
  const meeting = store.load(id);
  const wanted = cutText(title.trim(), 120);
  if (wanted) meeting.title = wanted;
  store.saveWithFiles(meeting);
  tellRemote(store, (remote) => remote.onMeta?.(meeting));
}
