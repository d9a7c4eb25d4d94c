import type { TopicBlock } from "../../record/meeting-record.ts";
import type { ActionItemView, FeedItem, MeetingView } from "../state/index.ts";
import { decisionsOf, strList, topicList } from "./minutes-text.ts";
import { obj, rows, str } from "./toolkit.ts";

export type Meeting = Partial<MeetingView>;
type Summary = Partial<Pick<MeetingView, "summary" | "decisions" | "actionItems">>;

/** What the minutes hold, wherever a server or an older version put it. */
export type Content = {
  title: string;
  topic: string;
  decisions: string[];
  summary: string;
  tasks: Partial<ActionItemView>[];
  attendees: string[];
  discussed: string[];
  topics: TopicBlock[];
  tags: string[];
  risks: string[];
  followups: Partial<FeedItem>[];
};

export function contentOf(meeting: Meeting): Content {
  const given: unknown = meeting.summary;
  const summary: Summary = typeof given === "string" ? { summary: given } : obj(given as Summary);
  const own = rows(meeting.actionItems);
  return {
    title: str(meeting.title),
    topic: str(meeting.topic).trim(),
    decisions: decisionsOf(meeting, summary),
    summary: str(summary.summary),
    tasks: own.length > 0 ? own : rows(summary.actionItems),
    attendees: strList(meeting.attendees),
    discussed: strList(meeting.topicsDiscussed),
    topics: topicList(meeting.topics),
    tags: strList(meeting.tags),
    risks: strList(meeting.risks),
    followups: followupsOf(meeting.followups),
  };
}

const KINDS = ["ask", "better", "check", "link", "loose"] as const;

/** A list, or one list for each kind. */
function followupsOf(given: unknown): Partial<FeedItem>[] {
  if (Array.isArray(given)) return rows<FeedItem>(given);
  const byKind = obj(given as Record<string, FeedItem[]>);
  return KINDS.flatMap((kind) => rows(byKind[kind]).map((item) => ({ ...item, kind: item.kind || kind })));
}

/** Tags and follow-ups alone are nothing that could be exported or shared. */
export const hasBody = (content: Content): boolean =>
  content.summary !== "" ||
  [
    content.decisions,
    content.tasks,
    content.attendees,
    content.discussed,
    content.topics,
    content.risks,
  ].some((list) => list.length > 0);
