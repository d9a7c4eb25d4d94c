import { isRecord } from "../base/is-record.ts";
import type { ActionItem, TopicBlock } from "../record/index.ts";
import type { FollowUpLike } from "../words/status.ts";

/**
 * What a meeting's minutes hold, wherever a server or an older version put it. People and models wrote it, so every
 * field may be missing or be something else.
 */
export type MinutesContent = {
  title: string;
  topic: string;
  decisions: string[];
  summary: string;
  tasks: Task[];
  attendees: string[];
  discussed: string[];
  topics: TopicBlock[];
  tags: string[];
  risks: string[];
  followups: FollowUp[];
};

export type Task = Partial<ActionItem> & { done?: boolean; index?: number };
export type FollowUp = FollowUpLike & { id?: string; tag?: string; lens?: string };

type Given = { [Field in keyof MinutesContent]?: unknown } & {
  decisionLine?: unknown;
  actionItems?: unknown;
  topicsDiscussed?: unknown;
};

const MOST_TOPICS = 20;

export function contentOf(given: Given): MinutesContent {
  const summary: Given = isRecord(given.summary) ? given.summary : { summary: given.summary };
  const own = tasksOf(given.actionItems);
  return {
    title: text(given.title),
    topic: text(given.topic).trim(),
    decisions: decisionsOf(given, summary),
    summary: text(summary.summary),
    tasks: own.length > 0 ? own : tasksOf(summary.actionItems),
    attendees: strList(given.attendees),
    discussed: strList(given.topicsDiscussed),
    topics: topicList(given.topics),
    tags: strList(given.tags),
    risks: strList(given.risks),
    followups: followupsOf(given.followups),
  };
}

/** Tags and follow-ups alone are nothing that could be exported or shared. */
export const hasBody = (content: MinutesContent): boolean =>
  content.summary !== "" ||
  [
    content.decisions,
    content.tasks,
    content.attendees,
    content.discussed,
    content.topics,
    content.risks,
  ].some((list) => list.length > 0);

const text = (value: unknown): string => (typeof value === "string" ? value : "");
const records = (list: unknown): Record<string, never>[] =>
  (Array.isArray(list) ? list : []).filter(isRecord) as Record<string, never>[];

/** A model that knows no owner may write the word "null" for one. */
const tasksOf = (list: unknown): Task[] =>
  records(list).map((task) => (text(task.owner).trim() === "null" ? { ...task, owner: null } : task));

/** Every entry that says something. */
export const strList = (list: unknown): string[] =>
  (Array.isArray(list) ? list : []).flatMap((entry) => text(entry).trim() || []);

/** The meeting's own decisions, else those of its summary, else the one line that stands for them in lists. */
export function decisionsOf(meeting: Given, summary: Given | null | undefined): string[] {
  for (const list of [meeting.decisions, summary?.decisions]) {
    const decisions = strList(list);
    if (decisions.length > 0) return decisions;
  }
  return strList([meeting.decisionLine]);
}

export function topicList(list: unknown): TopicBlock[] {
  const named = records(list).filter((topic) => text(topic.title).trim());
  return named.slice(0, MOST_TOPICS).map((topic) => ({
    title: text(topic.title).trim(),
    summary: text(topic.summary).trim(),
    points: strList(topic.points),
    speakers: strList(topic.speakers),
    outcome: text(topic.outcome).trim(),
    ...(Number.isInteger(topic.startSec) && topic.startSec! >= 0 && { startSec: topic.startSec! }),
  }));
}

const KINDS = ["ask", "better", "check", "link", "loose"];

/** A list, or one list for each kind. */
function followupsOf(given: unknown): FollowUp[] {
  if (!isRecord(given)) return records(given);
  return KINDS.flatMap((kind) =>
    records(given[kind]).map((item) => ({ ...item, kind: item.kind || kind }) as FollowUp),
  );
}

/** Minutes turn to the side on which they are read: by their language, else by the first letter of their title. */
export function isRtl({ lang, title }: { lang?: unknown; title?: unknown }): boolean {
  if (lang === "ar" || lang === "en") return lang === "ar";
  const first = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]|\p{L}/u.exec(text(title))?.[0];
  return first !== undefined && /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/.test(first);
}
