import { arabic, english } from "../../minutes/testing/rich-meetings.ts";
import type { MeetingRecord, TopicGraph } from "../../record/index.ts";
import { aMeeting, aSummary } from "../../record/testing/a-meeting.ts";

const graph = (given: Partial<TopicGraph>): TopicGraph => ({
  topics: [],
  discussed: [],
  decisions: [],
  actions: [],
  related: [],
  ...given,
});

/** Two meetings that share a topic, the first with everything that a meeting can have. */
export function englishWeek(): MeetingRecord[] {
  const launch = english();
  const woven = graph({
    topics: ["kite launch", "hiring"],
    discussed: [["kite launch"], ["hiring"]],
    decisions: [["kite launch"]],
    actions: [["kite launch", "unknown"], []],
    related: [
      ["kite launch", "hiring"],
      ["kite launch", "unknown"],
    ],
  });
  const prices = aMeeting({
    id: "2026-11-05-1000",
    title: "Prices [Q1]: $& and $1?",
    startedAt: new Date(2026, 10, 5, 10, 0).getTime(),
    summary: aSummary({
      attendees: ["sara"],
      tags: ["Kite launch", "Minutes"],
      actionItems: [{ task: "Ask for $1 less, $& all", owner: "SARA" }],
    }),
  });
  const exportDir = "/home/sara/Documents/Meetings/2026/2026-11-03/0905 · Launch";
  return [{ ...launch, exportDir, summary: { ...launch.summary!, graph: woven } }, prices];
}

export function arabicWeek(): MeetingRecord[] {
  const budget = arabic();
  const context = { ...budget.context!, org: "personal", state: "filed" as const };
  const woven = graph({
    topics: ["ميزانية", "خفض المصاريف"],
    discussed: [["خفض المصاريف"]],
    decisions: [["خفض المصاريف"]],
    actions: [["ميزانية"]],
    related: [["ميزانية", "خفض المصاريف"]],
  });
  return [{ ...budget, context, summary: { ...budget.summary!, graph: woven } }];
}
