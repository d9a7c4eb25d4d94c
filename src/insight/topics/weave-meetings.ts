import { attempt } from "../../base/attempt.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { type BatchOptions, type BatchResult, inBatches } from "./meeting-batches.ts";
import { applyWeave, parseWeave, weavePrompt } from "./weave.ts";

/** Ties one meeting's new minutes to their topics; answers whether it did. The caller saves. */
export async function weaveOne(store: Meetings, meeting: MeetingRecord): Promise<boolean> {
  const remote = store.remote?.weaveOne?.(meeting);
  if (remote !== undefined) return remote;
  if (!meeting.summary || store.gate(meeting)) return false;
  const known = attempt(() => store.vault.knownTopics?.(meeting)) ?? [];
  const { system, prompt } = weavePrompt([meeting], known);
  const { graphs, people } = parseWeave(await store.summarizer(system, prompt), [meeting]);
  return applyWeave(meeting, graphs.get(meeting.id), people);
}

/** Weaves all finished meetings again, those of an organisation together. */
export async function weave(store: Meetings, options: BatchOptions = {}): Promise<BatchResult> {
  const remote = store.remote?.weaveAll?.();
  if (remote !== undefined) return remote;
  return inBatches(store, options, {
    name: "weave",
    size: 20,
    prompt: weavePrompt,
    changes(answer, meetings) {
      const { graphs, people } = parseWeave(answer, meetings);
      return (meeting) => applyWeave(meeting, graphs.get(meeting.id), people);
    },
  });
}
