import { isRecord } from "../../base/is-record.ts";
import { objectIn } from "../../base/json-answer.ts";
import type { MeetingRecord, MeetingSummary, TopicGraph } from "../../record/index.ts";
import { plainWords } from "../language/text-tools.ts";
import { clipped, listOf, TOPIC } from "./topic-request-parts.ts";
import { weaveSystem } from "./weave-prompt-text.ts";

/**
 * Gives finished meetings one vocabulary of topics, and ties each point, decision and action item of their minutes to
 * its topics. The model reads digests of the minutes, never a transcript.
 */

type Woven = Pick<MeetingRecord, "id" | "title" | "summary">;

/** Written forms of people's names, each with the form to keep. */
export type People = ReadonlyMap<string, string>;

/** What the model is shown of one meeting. */
export function digest({ id, title, summary }: Woven) {
  const texts = (list: readonly string[] = [], count: number, most: number) =>
    list.slice(0, count).map((text) => clipped(text, most));
  const tasks = summary?.actionItems.map(({ task }) => task);
  return {
    id,
    title: clipped(title || summary?.title, 120),
    topic: clipped(summary?.topic, 200),
    summary: clipped(summary?.summary, 400),
    discussed: texts(summary?.topicsDiscussed, 10, 140),
    decisions: texts(summary?.decisions, 10, 140),
    actions: texts(tasks, 12, 140),
    attendees: texts(summary?.attendees, 12, 50),
    oldTags: summary?.tags.slice(0, 8) ?? [],
  };
}

/** `known` are topics that the owner already uses. */
export function weavePrompt(meetings: readonly Woven[], known: readonly string[] = []) {
  return {
    system: weaveSystem(known, meetings.length),
    prompt: `MEETINGS:\n${JSON.stringify(meetings.map(digest))}`,
  };
}

const topicOf = (value: unknown): string =>
  typeof value === "string" ? value.toLowerCase().replace(/\s+/g, " ").trim() : "";

/** The topics that the answer names, each with those it belongs to. */
function vocabularyOf(topics: unknown): Map<string, unknown> {
  const known = new Map<string, unknown>();
  for (const entry of listOf(topics)) {
    const given = isRecord(entry) ? entry : { name: entry };
    const name = topicOf(given.name);
    if (TOPIC.test(name)) known.set(name, given.related);
  }
  return known;
}

function peopleOf(people: unknown): People {
  const kept = new Map<string, string>();
  for (const entry of listOf(people)) {
    if (!isRecord(entry)) continue;
    const name = clipped(entry.name, 50).trim();
    for (const other of name ? listOf(entry.aliases) : []) {
      const alias = clipped(other, 50).trim();
      if (alias !== name && sameName(alias, name)) kept.set(alias, name);
    }
  }
  return kept;
}

/** Reads an answer about these meetings. What doesn't fit is left out; one without a topic gets no graph. */
export function parseWeave(
  answer: string,
  meetings: readonly Woven[],
): { graphs: ReadonlyMap<string, TopicGraph>; people: People } {
  const given = objectIn(answer) ?? {};
  const known = vocabularyOf(given.topics);
  const usable = (list: unknown): string[] => [
    ...new Set(
      listOf(list)
        .map(topicOf)
        .filter((topic) => known.has(topic)),
    ),
  ];
  const entries = isRecord(given.meetings) ? given.meetings : {};
  const graphs = new Map<string, TopicGraph>();
  for (const { id, summary } of meetings) {
    const entry = Object.hasOwn(entries, id) ? entries[id] : undefined;
    if (!isRecord(entry)) continue;
    const perItem = (items: readonly unknown[] = [], lists: unknown) =>
      items.map((_item, i) => usable(listOf(lists)[i]).slice(0, 2));
    const discussed = perItem(summary?.topicsDiscussed, entry.discussed);
    const decisions = perItem(summary?.decisions, entry.decisions);
    const actions = perItem(summary?.actionItems, entry.actions);
    const own = usable(entry.topics).slice(0, 5);
    const topics = [...new Set([own, ...discussed, ...decisions, ...actions].flat())].slice(0, 8);
    if (topics.length === 0) continue;
    const related = relatedOf(topics, (topic) => usable(known.get(topic)));
    graphs.set(id, { topics, discussed, decisions, actions, related });
  }
  return { graphs, people: peopleOf(given.people) };
}

/** Pairs of topics, none twice in either order. */
function relatedOf(topics: string[], relatedTo: (topic: string) => string[]): [string, string][] {
  const pairs = topics.flatMap((topic) => relatedTo(topic).map((other): [string, string] => [topic, other]));
  const seen = new Set<string>();
  return pairs
    .filter(([a, b]) => {
      const key = [a, b].sort().join("\n");
      if (a === b || seen.has(key)) return false;
      seen.add(key);
      return true;
    })
    .slice(0, 12);
}

/** Whether two names are one, written with other letters, marks or spacing. */
export function sameName(a: string, b: string): boolean {
  const [one, other] = [a, b].map((name) => plainWords(name).replaceAll(" ", ""));
  return one !== "" && one === other;
}

/**
 * Stores a graph on a meeting's minutes and brings people's names to one written form; the caller saves. False: there
 * are no minutes or there is no graph.
 */
export function applyWeave(
  { summary }: Pick<MeetingRecord, "summary">,
  graph: TopicGraph | null | undefined,
  people: People = new Map(),
): boolean {
  if (!summary || !graph) return false;
  if (!summary.tagsBefore && summary.tags.length > 0) summary.tagsBefore = summary.tags;
  summary.graph = graph;
  summary.tags = [...graph.topics];
  if (people.size > 0) renamePeople(summary, people);
  return true;
}

function renamePeople(summary: MeetingSummary, people: People): void {
  const kept = (name: string) => people.get(name.trim()) ?? name;
  summary.attendees = [...new Set(summary.attendees.map(kept))];
  summary.actionItems = summary.actionItems.map((item) =>
    item.owner ? { ...item, owner: kept(item.owner) } : item,
  );
}
