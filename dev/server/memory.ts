import { localDay } from "../../src/base/local-time.ts";
import { fold } from "../language-model/due-date.ts";
import { type EarlierMeeting, factsOf, type Item, idOf, itemsOf } from "./items.ts";
import type { Store, StoredMeeting } from "./store.ts";

/** What a meeting has to do with earlier ones of the same person. */
export type Memory = ReturnType<typeof createMemory>;

/** Of the words of two decisions so many must be the same: for a link, and for a guess. */
const ALIKE = { linked: 0.6, possible: 0.4 };
const NO = /(?<!\p{L})(?:not|no longer|cancel|instead|لن|لا|نلغي|الغاء)(?!\p{L})/u;

export function createMemory({ meetings }: Store) {
  const earlier = (meeting: StoredMeeting) =>
    [...meetings.values()]
      .filter(
        (other) =>
          other.held.owner === meeting.held.owner &&
          other.startedAt < meeting.startedAt &&
          other.summary &&
          !other.deletedAt,
      )
      .sort((a, b) => b.startedAt.localeCompare(a.startedAt));

  /** Asks once whether the meeting goes on from one with the same topics. */
  function askedLinks(meeting: StoredMeeting, topics: string[]): EarlierMeeting[] {
    const isAnswered = Object.keys(meeting.memoryLinks ?? {}).length > 0;
    if (isAnswered || meeting.held.unlinked.includes("none")) return [];
    return earlier(meeting)
      .filter(({ summary }) => summary?.topicsDiscussed?.some((topic) => topic && topics.includes(topic)))
      .slice(0, 3)
      .map(named);
  }

  function linkItems(meeting: StoredMeeting, topics: string[]): Item[] {
    const item = (kind: Item["kind"], id: string, text: string, about: EarlierMeeting[]): Item => ({
      ...{ id, kind, text, at: "", earlier: about, tap: meeting.held.taps[id] ?? {} },
    });
    const asked = askedLinks(meeting, topics);
    const links = Object.entries(meeting.memoryLinks ?? {}).flatMap(([id, { relation }]) => {
      const other = relation === "not_related" ? undefined : meetings.get(id);
      return other
        ? item("link", idOf(id), other.summary?.decisions?.[0] ?? other.title, [named(other)])
        : [];
    });
    return [...links, ...(asked.length > 0 ? [item("link_question", "link", "", asked)] : [])];
  }

  return {
    /** All that a person can answer to in a meeting. */
    itemsOf(meeting: StoredMeeting, facts = factsOf(meeting)): Item[] {
      const topics = facts.topics.map(({ title }) => title);
      return [...linkItems(meeting, topics), ...itemsOf(meeting, facts)];
    },
    /** The decision of an earlier meeting that this one repeats, changes or overturns. */
    priorOf(meeting: StoredMeeting, text: string) {
      const decisions = earlier(meeting).flatMap(({ id: meetingId, title, startedAt, summary }) =>
        (summary?.decisions ?? []).map((was) => ({
          ...{ meetingId, title, startedAt, text: was, priorKey: idOf(was) },
          alike: was === text ? 2 : alike(was, text),
        })),
      );
      const [best] = decisions
        .filter(({ meetingId, priorKey }) => !meeting.held.unlinked.includes(`${meetingId}|${priorKey}`))
        .sort((a, b) => b.alike - a.alike);
      if (!best || best.alike < ALIKE.possible) return undefined;
      const { alike: share, ...prior } = best;
      const isTurned = NO.test(fold(text)) !== NO.test(fold(prior.text));
      return {
        ...prior,
        confidence: share >= ALIKE.linked ? "linked" : "possible",
        relation: share > 1 ? "reaffirmed" : isTurned ? "reversed" : "changed",
      };
    },
  };
}

const named = ({ id, title, startedAt }: StoredMeeting): EarlierMeeting => ({
  ...{ id, title, date: localDay(Date.parse(startedAt)) },
});

/** The share of the longer words of the shorter text that are in the other one, too. */
function alike(one: string, other: string): number {
  const [few, many] = [one, other]
    .map(
      (text) =>
        new Set(
          fold(text)
            .match(/\p{L}{4,}/gu)
            ?.filter((word) => !COMMON.has(word)),
        ),
    )
    .sort((a, b) => a.size - b.size) as [Set<string>, Set<string>];
  return few.size === 0 ? 0 : [...few].filter((word) => many.has(word)).length / few.size;
}

/** Every decision has them. */
const COMMON = new Set([
  "decided",
  "agreed",
  "approved",
  "point",
  "with",
  "that",
  "قررنا",
  "اتفقنا",
  "اعتمدنا",
]);
