/** Stands in for the model that gives many meetings one list of topics: their tags, and words that their texts share. */

type Digest = {
  id: string;
  title: string;
  topic: string;
  discussed: string[];
  decisions?: string[];
  actions?: string[];
  attendees?: string[];
  oldTags: string[];
};

const MOST = 25;

/** The meetings of a request about topics; undefined for any other request. */
export const digestsIn = (prompt: string): Digest[] | undefined =>
  prompt.startsWith("MEETINGS:\n") ? JSON.parse(prompt.slice("MEETINGS:\n".length)) : undefined;

export function tagsFor(meetings: Digest[]): object {
  const topics = vocabularyOf(meetings);
  return { topics, meetings: Object.fromEntries(meetings.map((one) => [one.id, topicsIn(one, topics)])) };
}

export function graphFor(meetings: Digest[]): object {
  const topics = vocabularyOf(meetings);
  const named = (texts: string[] = []) =>
    texts.map((text) => topics.filter((topic) => says(text, topic)).slice(0, 2));
  const graphs = meetings.map((one) => ({
    topics: topicsIn(one, topics),
    discussed: named(one.discussed),
    decisions: named(one.decisions),
    actions: named(one.actions),
  }));
  const pairs = graphs.flatMap(({ discussed, decisions, actions }) => [
    ...discussed,
    ...decisions,
    ...actions,
  ]);
  return {
    topics: topics.map((name) => ({
      name,
      related: pairs.flatMap(([a, b]) => (a === name && b ? [b] : b === name && a ? [a] : [])).slice(0, 4),
    })),
    people: peopleIn(meetings.flatMap(({ attendees = [] }) => attendees)),
    meetings: Object.fromEntries(meetings.map(({ id }, i) => [id, graphs[i]])),
  };
}

const textOf = ({ title, topic, discussed, decisions = [], actions = [] }: Digest): string =>
  [title, topic, ...discussed, ...decisions, ...actions].join(" ");

const says = (text: string, topic: string): boolean => text.toLowerCase().includes(topic);

const topicsIn = (meeting: Digest, topics: string[]): string[] =>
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

function peopleIn(names: string[]): object[] {
  const forms = new Map<string, Set<string>>();
  for (const name of names) {
    const letters = name.toLowerCase().replace(/[^\p{L}]/gu, "");
    forms.set(letters, (forms.get(letters) ?? new Set()).add(name));
  }
  return [...forms.values()]
    .filter((written) => written.size > 1)
    .map(([name, ...aliases]) => ({ name, aliases }));
}
