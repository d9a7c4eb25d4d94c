import { readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";
import { type NoteDigest, notesIn } from "./read-note.ts";
import { findRegion, region, setRegion, withoutRegions } from "./regions.ts";
import { nameKey, textIn, writeHub, writeOwn } from "./vault-files.ts";
import { topicLink } from "./vault-note.ts";
import { actionsPage, type Hub, homePage, mostUsed, openActions } from "./vault-pages.ts";

const MAX_RELATED = 8;
const MAX_RELATED_TOPICS = 12;
/** What a topic that was woven together with another counts against one that only stands beside it. */
const WOVEN = 3;

const REGIONS = ["meetings", "related", "actions", "decisions"] as const;
type RegionName = (typeof REGIONS)[number];

const MY_NOTES = "\n## My notes";

type Hubs = Map<string, Hub>;

/**
 * Writes anew what a vault derives from its meeting notes: a hub for each topic and person, the related meetings of
 * each note, the open actions and the front page. It comes in small steps: whoever runs it may do something else
 * between two of them. Answers the vault's topics, the most used first.
 */
export function* rebuild(vault: string): Generator<void, string[]> {
  const notes: NoteDigest[] = [];
  for (const note of notesIn(vault)) {
    notes.push(note);
    yield;
  }
  const topics = hubsOf(notes, (note) => note.topics);
  const people = hubsOf(notes, (note) => note.people);
  yield* writeHubs(join(vault, "Topics"), topics, (hub) => topicRegions(hub, topics));
  yield* writeHubs(join(vault, "People"), people, ({ notes }) => ({ meetings: meetingsBody(notes) }));
  let open = "";
  for (const [place, note] of notes.entries()) {
    open += openActions(note);
    const related = relatedBody(place, notes, topics);
    // Meanwhile it may have been moved, or ticked by its owner.
    const text = related === note.related ? undefined : textIn(note.file);
    if (text !== undefined) writeOwn(note.file, setRegion(text, "related", related), text);
    yield;
  }
  writeOwn(join(vault, "Actions.md"), actionsPage(notes, open));
  writeOwn(join(vault, "Home.md"), homePage(vault, notes, [...topics.values()], [...people.values()]));
  return byUse(topics);
}

/** The same topics, without a rebuild. */
export const topicsIn = (vault: string): string[] =>
  byUse(hubsOf([...notesIn(vault)], (note) => note.topics));

const byUse = (hubs: Hubs): string[] => mostUsed([...hubs.values()]).map(({ name }) => name);

/** Names that would be one file share a hub, under the form that the newest note has. */
function hubsOf(notes: NoteDigest[], namesOf: (note: NoteDigest) => string[]): Hubs {
  const hubs: Hubs = new Map();
  for (const [place, note] of notes.entries())
    for (const name of namesOf(note)) {
      const hub = hubs.get(nameKey(name)) ?? { name, notes: [], places: [] };
      hubs.set(nameKey(name), hub);
      if (hub.places.at(-1) === place) continue;
      hub.notes.push(note);
      hub.places.push(place);
    }
  return hubs;
}

function* writeHubs(
  folder: string,
  hubs: Hubs,
  regionsOf: (hub: Hub) => Partial<Record<RegionName, string>>,
): Generator<void> {
  const files = (attempt(() => readdirSync(folder)) ?? []).filter((name) => name.endsWith(".md"));
  const present = new Map(files.map((name) => [nameKey(name.slice(0, -3)), name]));
  for (const [key, hub] of hubs) {
    // The owner may have put any name into a note.
    if (/[/\\\0]|^\.{0,2}$/.test(hub.name)) continue;
    const file = join(folder, present.get(key) ?? `${hub.name}.md`);
    const before = textIn(file);
    let text = before ?? `# ${hub.name}\n${MY_NOTES}\n`;
    for (const [name, body] of Object.entries(regionsOf(hub)))
      text = setRegion(findRegion(text, name) ? text : withPlaceFor(text, name), name, body);
    writeHub(file, text, before);
    yield;
  }
  for (const name of files) {
    if (hubs.has(nameKey(name.slice(0, -3)))) continue;
    leave(join(folder, name));
    yield;
  }
}

/** A region of ours comes above the owner's own notes. */
function withPlaceFor(text: string, name: string): string {
  const at = text.indexOf(MY_NOTES);
  return at < 0 ? text : `${text.slice(0, at).trimEnd()}\n\n${region(name, "")}\n${text.slice(at)}`;
}

/** No meeting leads to this hub any more: it goes, unless its owner has written in it. */
function leave(file: string): void {
  const text = textIn(file);
  if (text === undefined) return;
  if (findRegion(text, "meetings") && isUntouched(text)) {
    rmSync(file);
    return;
  }
  const gone = "## Meetings (0)\n\nNo meeting is linked to this any more.";
  let left = setRegion(text, "meetings", gone);
  for (const name of ["related", "actions", "decisions"])
    if (findRegion(left, name)) left = setRegion(left, name, "");
  writeHub(file, left, text);
}

const isUntouched = (text: string): boolean =>
  withoutRegions(text, REGIONS)
    .replace(/^# .*\n\s*## My notes[^\S\n]*$/m, "")
    .trim() === "";

const meetingsBody = (notes: NoteDigest[]): string =>
  [`## Meetings (${notes.length})`, "", ...notes.map((note) => `- ${note.link}`)].join("\n");

const listBody = (heading: string, lines: string[]): string =>
  [`## ${heading}`, "", ...(lines.length > 0 ? lines : ["_None yet._"])].join("\n");

function topicRegions({ name, notes }: Hub, topics: Hubs): Record<RegionName, string> {
  const [link, labelled] = [`[[Topics/${name}]]`, `[[Topics/${name}|`];
  const isOfTopic = (text: string) => text.includes(link) || text.includes(labelled);
  const actions = notes.flatMap((note) =>
    note.actions
      .filter(({ text }) => isOfTopic(text))
      .map(({ done, text }) => `- [${done ? "x" : " "}] ${withoutTopics(text)} (${note.link})`),
  );
  const decisions = notes.flatMap((note) =>
    note.decisions.filter(isOfTopic).map((text) => `- ${withoutTopics(text)} (${note.link})`),
  );
  return {
    meetings: meetingsBody(notes),
    related: listBody(
      "Related topics",
      relatedTopics(name, notes, topics).map((topic) => `- ${topicLink(topic)}`),
    ),
    actions: listBody("Actions", actions),
    decisions: listBody("Decisions", decisions),
  };
}

const withoutTopics = (text: string): string => text.replace(/ → (?:\[\[Topics\/[^\]]*\]\] ?)+$/, "");

function relatedTopics(name: string, notes: NoteDigest[], topics: Hubs): string[] {
  const own = nameKey(name);
  const weights = new Map<string, number>();
  const add = (topic: string, weight: number) => {
    const key = nameKey(topic);
    if (key !== own && topics.has(key)) weights.set(key, (weights.get(key) ?? 0) + weight);
  };
  for (const note of notes) {
    for (const topic of note.topics) add(topic, 1);
    for (const pair of note.topicLinks)
      if (pair.some((topic) => nameKey(topic) === own)) for (const topic of pair) add(topic, WOVEN);
  }
  return [...weights]
    .map(([key, weight]) => ({ topic: topics.get(key)!.name, weight }))
    .sort((a, b) => b.weight - a.weight || (a.topic < b.topic ? -1 : 1))
    .slice(0, MAX_RELATED_TOPICS)
    .map(({ topic }) => topic);
}

/** The meetings that share the most topics with the one at this place; of equals the newer first, as the notes come. */
function relatedBody(own: number, notes: NoteDigest[], topics: Hubs): string {
  const note = notes[own]!;
  const hubs = note.topics.map((topic) => topics.get(nameKey(topic))!);
  // Hundreds may share a topic with each of a thousand notes: counting by place is the quickest way.
  const shared = new Uint8Array(notes.length);
  for (const { places } of new Set(hubs)) for (const place of places) shared[place]!++;
  shared[own] = 0;
  const first: NoteDigest[] = [];
  for (let count = hubs.length; count > 0; count--)
    for (
      let at = shared.indexOf(count);
      at >= 0 && first.length < MAX_RELATED;
      at = shared.indexOf(count, at + 1)
    )
      first.push(notes[at]!);
  const lines = first.map((other) => {
    const via = other.topics.filter((topic) => note.topics.includes(topic)).map(topicLink);
    return `- ${other.link}, via ${via.join(" ")}`;
  });
  return lines.join("\n") || "_No other meeting shares a topic with this one yet._";
}
