import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { cutText } from "../base/cut-text.ts";
import { faultOf, messageOf } from "../base/error-message.ts";
import { loadContexts } from "../context/index.ts";
import { carriedTicks, clip, forgetFailedExport, localMinutes, orgLabel } from "../minutes/index.ts";
import { isDefaultTitle, type MeetingRecord, mmss } from "../record/index.ts";
import { endIfTooShort } from "./finalize.ts";
import type { Meetings } from "./meetings.ts";
import { correctedText } from "./owner-notes.ts";
import { updateUnreadNote } from "./unheard.ts";

/** Writes the minutes: the account's server does where there is one, else this computer's model, which no release has. */
export async function summarize(
  store: Meetings,
  meeting: MeetingRecord,
  { override }: { override: boolean },
): Promise<void> {
  if (store.isGone(meeting)) return;
  const remote = store.remote?.summarize?.(meeting, { override });
  if (remote !== undefined) {
    await remote;
    return;
  }
  // The owner may have answered since this work was queued.
  const held = override ? null : store.gate(meeting);
  if (held) {
    meeting.pending = held;
    return store.persist(meeting);
  }
  if (endIfTooShort(store, meeting)) return;
  meeting.status = "summarizing";
  meeting.error = "";
  store.save(meeting);
  const text = await writeLocally(store, meeting);
  meeting.status = "done";
  if (meeting.summary && !store.isGone(meeting)) {
    // Neither ever stops the minutes.
    const failed = (line: { ev: string; final?: true }, error: unknown) =>
      store.options.log({ ...line, id: meeting.id, error: faultOf(error, 120) });
    await store.options.weaveOne?.(store, meeting).catch((error) => failed({ ev: "weave-failed" }, error));
    await store
      .followupPass(meeting, { final: true, override, text })
      .catch((error) => failed({ ev: "followup-failed", final: true }, error));
  }
  store.persist(meeting);
}

/** Answers the text that the minutes were written from. A failure leaves the earlier minutes as they were. */
async function writeLocally(store: Meetings, meeting: MeetingRecord): Promise<string> {
  const transcript = await correctedText(store, meeting);
  try {
    const { summary, text } = await localMinutes(meeting, {
      ask: store.summarizer,
      contexts: loadContexts(join(store.options.notes.DIR, "contexts.json")),
      text: transcript,
      known: attempt(() => store.vault.knownTopics?.(meeting)) ?? [],
    });
    const { todo, summary: before } = meeting;
    if (before) meeting.todo = carriedTicks(todo, before.actionItems, summary.actionItems);
    meeting.summary = summary;
    if (isDefaultTitle(meeting.title)) meeting.title = clip(summary.title, 120) || meeting.title;
    return text;
  } catch (error) {
    const why = messageOf(error, 200);
    meeting.error = `Summary failed: ${why}. The transcript is saved; use Regenerate.`;
    return transcript;
  }
}

/** Writes every copy of a meeting that came to rest. */
export function persist(store: Meetings, meeting: MeetingRecord): void {
  if (store.isGone(meeting)) return;
  closeCard(meeting);
  forgetFailedExport(meeting);
  const hasMinutes = meeting.summary && !meeting.error && !meeting.pending;
  updateUnreadNote(meeting);
  // New minutes get a folder, also where the person has deleted the one before.
  if (hasMinutes && !meeting.quiet && store.exportRoot()) meeting.exportDue = true;
  store.saveWithFiles(meeting);
  attempt(() => store.options.notes.note(diaryLine(meeting)));
  store.emit("done", meeting);
}

/** Without a closing pass the last live card stands, if there ever was one. */
export function closeCard(meeting: MeetingRecord): void {
  const card = meeting.followup;
  if (!card || card.final) return;
  if (card.at) card.final = true;
  else delete meeting.followup;
}

function diaryLine(meeting: MeetingRecord): string {
  const { id, title, context, lang, summary } = meeting;
  const length = mmss(meeting.elapsed);
  const file = `meetings/${id}/meeting.md`;
  if (context) return `meeting recorded (${orgLabel(meeting)}, ${length}) -> ${file}`;
  const about = summary ? `: ${cutText(summary.summary, 140)}` : "";
  return `meeting "${title}" (${length}, ${lang || "?"}) -> ${file}${about}`;
}
