import { attempt } from "../../base/attempt.ts";
import { faultOf } from "../../base/error-message.ts";
import { inSteps } from "../../base/steps.ts";
import { type Meetings, withRecords } from "../../meetings/index.ts";
import { deferRebuilds, type FixedOrg, orgId } from "../../minutes/index.ts";
import type { MeetingRecord } from "../../record/index.ts";

/** How many meetings were changed, passed by and not reached. */
export type BatchResult = { changed: number; skipped: number; failed: number };

export type BatchOptions = {
  /** The topics that the owner already uses where a meeting belongs. */
  known?: (meeting: MeetingRecord) => readonly string[];
};

type BatchWork = {
  /** Begins the names of the log's lines. */
  name: "retag" | "weave";
  size: number;
  prompt(meetings: MeetingRecord[], known: readonly string[]): { system: string; prompt: string };
  /** Reads the model's answer. The function that comes back changes one of the meetings, and answers whether it did. */
  changes(answer: string, meetings: MeetingRecord[]): (meeting: MeetingRecord) => boolean;
};

/**
 * Has the model look at the finished meetings of an organisation together, a batch at a time. Those whose minutes may
 * not go to a model are passed by, and so are those deleted while it works. A batch that fails costs only itself.
 */
export async function inBatches(
  store: Meetings,
  { known = store.vault.knownTopics }: BatchOptions,
  { name, size, prompt, changes }: BatchWork,
): Promise<BatchResult> {
  const result: BatchResult = { changed: 0, skipped: 0, failed: 0 };

  /**
   * Takes those of the meetings that may be sent and changed, and counts the others. Asked anew after each wait: the
   * owner may have deleted a meeting, or answered about its organisation.
   */
  function withOpen<Result>(ids: string[], use: (meetings: MeetingRecord[]) => Result): Result {
    return withRecords(store, ids, (meetings) => {
      const open = meetings.filter((meeting) => !store.isGone(meeting) && !store.gate(meeting));
      const read = new Set(meetings.map(({ id }) => id));
      const unread = ids.filter((id) => !read.has(id) && !store.isDeleted(id)).length;
      result.failed += unread;
      result.skipped += ids.length - unread - open.length;
      return use(open);
    });
  }

  function keep(meeting: MeetingRecord): void {
    result.changed++;
    if (meeting.exportDir) store.saveWithFiles(meeting);
    else store.saveQuietly(meeting);
  }

  /** Changes the meetings in steps: a recording may run meanwhile, and each export writes many files. */
  async function takeOver(answer: string, ids: string[]): Promise<void> {
    const change = withRecords(store, ids, (meetings) => changes(answer, meetings));
    const goOn = deferRebuilds(store);
    await inSteps(ids, (id) =>
      withOpen([id], ([meeting]) => {
        if (meeting && change(meeting)) keep(meeting);
        else if (meeting) result.skipped++;
      }),
    );
    await goOn();
  }

  const groups = new Map<FixedOrg, string[]>();
  const finished = store.list().filter((row) => row.status === "done" && row.summary);
  await inSteps(finished, ({ id, org }) => {
    const group = orgId(org) ?? "orrin";
    const isOpen = withOpen([id], (meetings) => meetings.length > 0);
    if (isOpen) groups.set(group, [...(groups.get(group) ?? []), id]);
  });
  for (const batch of [...groups.values()].flatMap((ids) => partsOf(ids, size))) {
    const request = withOpen(batch, (meetings) => ({
      ids: meetings.map(({ id }) => id),
      ...prompt(meetings, (meetings[0] && attempt(() => known?.(meetings[0]!))) ?? []),
    }));
    if (request.ids.length === 0) continue;
    let answer: string;
    try {
      answer = await store.summarizer(request.system, request.prompt);
    } catch (error) {
      store.options.log({ ev: `${name}-failed`, error: faultOf(error, 120) });
      result.failed += request.ids.length;
      continue;
    }
    await takeOver(answer, request.ids);
  }
  return result;
}

const partsOf = (ids: string[], size: number): string[][] =>
  Array.from({ length: Math.ceil(ids.length / size) }, (_, i) => ids.slice(i * size, (i + 1) * size));
