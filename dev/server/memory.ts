import { localDay } from "../../src/base/local-time.ts";
import type { Meeting } from "../../src/client/index.ts";
import { idOf } from "./items.ts";
import type { Store, StoredMeeting } from "./store.ts";

/** What a meeting has to do with earlier ones of the same person. */
export type Memory = ReturnType<typeof createMemory>;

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

  return {
    /** The same decision in an earlier meeting. */
    priorOf(meeting: StoredMeeting, text: string) {
      const priorKey = idOf(text);
      const prior = earlier(meeting).find(
        ({ id, summary }) =>
          summary?.decisions?.includes(text) && !meeting.held.unlinked.includes(`${id}|${priorKey}`),
      );
      if (!prior) return undefined;
      const { id: meetingId, title, startedAt } = prior;
      return { meetingId, confidence: "linked", priorKey, title, startedAt, text, relation: "reaffirmed" };
    },
    /** Asks once whether the meeting goes on from one with the same topics. */
    linkAsksOf(meeting: StoredMeeting, topics: string[]): NonNullable<Meeting["linkAsks"]> {
      const isAnswered = Object.keys(meeting.memoryLinks ?? {}).length > 0;
      if (isAnswered || meeting.held.unlinked.includes("none")) return [];
      const choices = earlier(meeting)
        .filter(({ summary }) => summary?.topicsDiscussed?.some((topic) => topic && topics.includes(topic)))
        .slice(0, 3)
        .map(({ id, title, startedAt }) => ({ id, title, date: localDay(Date.parse(startedAt)) }));
      return choices.length > 0 ? [{ choices }] : [];
    },
  };
}
