import { listOf, number, oneOf, orNull, recordOf, type Shaped, string, vital } from "../base/shapes.ts";
import { TOPIC_GRAPH } from "./topic-graph.ts";

export interface ActionItem extends Shaped<typeof ACTION_ITEM> {}
const ACTION_ITEM = recordOf(
  { task: vital(string) },
  {
    owner: orNull(string),
    /** YYYY-MM-DD. */
    due: orNull(string),
    priority: orNull(oneOf("High", "Medium", "Low")),
    /** The task was said in so many words. */
    heard: oneOf(true),
    /** Speakers' keys. */
    saidBy: string,
    ownerSpeaker: string,
  },
);

/** What was discussed under one heading, and where in the recording it began. */
export interface TopicBlock extends Shaped<typeof TOPIC_BLOCK> {}
const TOPIC_BLOCK = recordOf(
  { title: string, summary: string, points: listOf(string), speakers: listOf(string), outcome: string },
  { startSec: number },
);

/** The minutes of a meeting. */
export interface MeetingSummary extends Shaped<typeof SUMMARY> {}
export const SUMMARY = recordOf(
  {
    title: string,
    topic: string,
    summary: string,
    attendees: listOf(string),
    topicsDiscussed: listOf(string),
    tags: listOf(string),
    decisions: listOf(string),
    actionItems: listOf(ACTION_ITEM),
    risks: listOf(string),
  },
  {
    topics: listOf(TOPIC_BLOCK),
    /** Who took each decision: speakers' keys, in the order of `decisions`. */
    decisionsBy: listOf(orNull(string)),
    tagsBefore: listOf(string),
    graph: TOPIC_GRAPH,
  },
);
