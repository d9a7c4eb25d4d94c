import { isRecord } from "../base/is-record.ts";
import { parseJson } from "../base/json-answer.ts";
import { entriesOf, fieldOf, textsOf } from "../base/model-text.ts";
import type { Contexts } from "../context/index.ts";
import { type ActionItem, langOf, type MeetingRecord, type MeetingSummary } from "../record/index.ts";
import { condensed } from "./condense.ts";
import { discussedOf, topicsOf } from "./minutes-topics.ts";
import type { Summarizer } from "./summarizer.ts";
import { summaryPrompt } from "./summary-prompt.ts";

type LocalMinutesDeps = {
  ask: Summarizer;
  contexts: Contexts;
  /** The transcript, or the owner's corrected copy of it. */
  text: string;
  /** Topics that the owner already uses. */
  known?: readonly string[];
};

/**
 * Writes a meeting's minutes with a model of this computer; in a release the server does. Answers also the text that they were
 * written from.
 */
export async function localMinutes(
  meeting: MeetingRecord,
  { ask, contexts, text, known = [] }: LocalMinutesDeps,
): Promise<{ summary: MeetingSummary; text: string }> {
  const source = await condensed(text, ask);
  const { system, prompt } = summaryPrompt(meeting, source, meeting.lang || langOf(text), contexts, known);
  const summary = summaryOf(parseJson(await ask(system, prompt)), meeting.elapsed);
  // An error that came as JSON would wipe good minutes.
  if (!saysAnything(summary)) throw new Error("model did not return minutes");
  return { summary, text: source };
}

/** False for minutes in which every field is empty: they must never take the place of others. */
export const saysAnything = (summary: MeetingSummary): boolean =>
  Object.values(summary).some((field) => String(field ?? "") !== "");

/** The model's answer as minutes. A key that is missing or of another type gives an empty field, never a failure. */
export function summaryOf(answer: Record<string, unknown>, elapsed: number): MeetingSummary {
  const topics = topicsOf(answer.topics, { maxSec: elapsed });
  return {
    title: fieldOf(answer.title),
    topic: fieldOf(answer.topic),
    summary: fieldOf(answer.summary),
    attendees: textsOf(answer.attendees),
    ...(topics.length > 0 ? { topics } : {}),
    topicsDiscussed: discussedOf(topics, answer.topicsDiscussed),
    tags: tagsOf(answer.tags),
    decisions: textsOf(answer.decisions),
    actionItems: entriesOf(answer.actionItems).flatMap(taskOf),
    risks: textsOf(answer.risks),
  };
}

const PRIORITIES = ["High", "Medium", "Low"] as const;

/** Further fields of an item stay as the model gave them. */
function taskOf(item: unknown): ActionItem[] {
  if (!isRecord(item)) {
    const task = fieldOf(item);
    return task ? [{ task }] : [];
  }
  const { priority, ...given } = item;
  const task = fieldOf(given.task);
  const level = PRIORITIES.find((known) => known === fieldOf(priority));
  return task
    ? [
        {
          ...given,
          task,
          owner: fieldOf(given.owner) || null,
          due: fieldOf(given.due) || null,
          ...(level && { priority: level }),
        },
      ]
    : [];
}

/** What models write when they should have named a subject. */
const PLACEHOLDERS = new Set([
  "short recording",
  "small talk",
  "unclear audio",
  "audio quality",
  "meeting minutes",
  "meeting notes",
  "no content",
  "findings",
  "blockers",
  "new situation",
  "test recording",
]);

function tagsOf(list: unknown): string[] {
  const tags = textsOf(list)
    .flatMap((item) => item.split(/[,،|/;؛]/))
    .map((tag) =>
      tag
        .trim()
        .replace(/^[#\s]+/, "")
        .toLowerCase(),
    )
    .filter((tag) => tag && tag.length < 40 && !PLACEHOLDERS.has(tag));
  return [...new Set(tags)].slice(0, 5);
}
