/** Stands in for the model that gives many meetings one list of topics: their tags, and words that their texts share. */

type Digest = {
  id: string;
  title: string;
  topic: string;
  discussed: string[];
  decisions?: string[];
  actions?: string[];
  oldTags: string[];
};

const MOST = 25;

/** The meetings of a request about topics; undefined for any other request. */
export const digestsIn = (prompt: string): Digest[] | undefined =>
  prompt.startsWith("MEETINGS:\n") ? JSON.parse(prompt.slice("MEETINGS:\n".length)) : undefined;

export function tagsFor(meetings: Digest[]): object {
  const topics = vocabularyOf(meetings);
  return { topics, meetings: Object.fromEntries(meetings.map((one) => [one.id, topicsOf(one, topics)])) };
}

export function graphFor(meetings: Digest[]): object {
  const topics = vocabularyOf(meetings);
  const graphs = meetings.map((one) => {
    const { id, discussed, decisions, actions } = one;
    return [id, { topics: topicsOf(one, topics), ...topicsIn({ discussed, decisions, actions }, topics) }];
  });
  return { topics: topics.map((name) => ({ name, related: [] })), meetings: Object.fromEntries(graphs) };
}

type Texts = Record<"discussed" | "decisions" | "actions", string[] | undefined>;

/** For each text of the minutes the topics that it names. */
export function topicsIn(texts: Texts, topics: string[]) {
  const named = (list: string[] = []) =>
    list.map((text) => topics.filter((topic) => says(text, topic)).slice(0, 2));
  return {
    discussed: named(texts.discussed),
    decisions: named(texts.decisions),
    actions: named(texts.actions),
  };
}

const textOf = ({ title, topic, discussed, decisions = [], actions = [] }: Digest): string =>
  [title, topic, ...discussed, ...decisions, ...actions].join(" ");

const says = (text: string, topic: string): boolean => text.toLowerCase().includes(topic);

const topicsOf = (meeting: Digest, topics: string[]): string[] =>
  topics.filter((topic) => meeting.oldTags.includes(topic) || says(textOf(meeting), topic)).slice(0, 5);

/** What most meetings have in common comes first. */
function vocabularyOf(meetings: Digest[]): string[] {
  const counts = new Map<string, number>();
  for (const meeting of meetings) {
    const words =
      textOf(meeting)
        .toLowerCase()
        .match(/\p{L}{5,}/gu) ?? [];
    const tags = meeting.oldTags.map((tag) => tag.toLowerCase());
    for (const topic of new Set([...tags, ...words]))
      counts.set(topic, (counts.get(topic) ?? 0) + (tags.includes(topic) ? 1.5 : 1));
  }
  return [...counts]
    .filter(([, count]) => count > 1)
    .sort(([, a], [, b]) => b - a)
    .slice(0, MOST)
    .map(([topic]) => topic);
}
