import { isRecord } from "../../base/is-record.ts";
import { oneOf } from "../../base/one-of.ts";
import { saysAnything, topicsOf } from "../../minutes/index.ts";
import type { ActionItem, MeetingSummary, TopicGraph } from "../../record/index.ts";
import { records, str } from "./field-rules.ts";
import { speakerKey } from "./speakers.ts";

/** Minutes with every field checked and cut; null for what are none, also when every field is empty. */
export function summaryOf(given: unknown): MeetingSummary | null {
  const summary = isRecord(given) ? checked(given) : null;
  return summary && saysAnything(summary) ? summary : null;
}

function checked(given: Record<string, unknown>): MeetingSummary {
  const decisions = strs(given.decisions);
  const decisionsBy = Array.isArray(given.decisionsBy) ? given.decisionsBy.map(speakerKey) : [];
  return {
    title: str(given.title, 200),
    topic: str(given.topic, 300),
    summary: str(given.summary, 20_000),
    attendees: strs(given.attendees),
    topicsDiscussed: strs(given.topicsDiscussed),
    tags: strs(given.tags).slice(0, 12),
    decisions,
    actionItems: records(given.actionItems)
      .filter(({ task }) => str(task, 500))
      .map(actionOf),
    risks: strs(given.risks),
    ...(decisionsBy.length === decisions.length && decisionsBy.some(Boolean) && { decisionsBy }),
    ...(Array.isArray(given.topics) && { topics: topicsOf(given.topics) }),
    ...(Array.isArray(given.tagsBefore) && { tagsBefore: strs(given.tagsBefore) }),
    ...(isRecord(given.graph) && { graph: given.graph as TopicGraph }),
  };
}

function actionOf(given: Record<string, unknown>): ActionItem {
  const [saidBy, ownerSpeaker] = [speakerKey(given.saidBy), speakerKey(given.ownerSpeaker)];
  return {
    task: str(given.task, 500),
    owner: given.owner == null ? null : str(given.owner, 80),
    due: given.due == null ? null : str(given.due, 10),
    priority: oneOf(["High", "Medium", "Low"], given.priority) ?? null,
    ...(given.heard === true && { heard: true }),
    ...(saidBy && { saidBy }),
    ...(ownerSpeaker && { ownerSpeaker }),
  };
}

/** Entries keep their places: other lists point at them by position. */
function strs(list: unknown): string[] {
  return Array.isArray(list) ? list.map((text) => str(text, 2000)) : [];
}
