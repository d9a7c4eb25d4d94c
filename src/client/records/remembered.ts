import { type Given, recordIn } from "../answers/fields.ts";
import type { Meeting } from "../api/meeting-shapes.ts";

/**
 * What the server says about finished meetings that names other meetings of the account: earlier decisions, and
 * cards. It is kept in memory only: a meeting's own files, which people pass on, must not tell of others.
 */
export function createRemembered() {
  const history = byMeeting<Given>(500);
  const cards = byMeeting<unknown>(200);
  return {
    /** In this run the server has said what there is of a meeting. */
    isKnown: (id: string): boolean => history.has(id) && cards.has(id),
    /** Takes what an answer carries; minutes that come without a list have none. */
    note({ id, summary, decisionHistory, cards: sent }: Meeting): void {
      if (!id) return;
      const isMinutes = summary !== undefined;
      history.note(id, decisionHistory, isMinutes);
      cards.note(id, sent, isMinutes);
    },
    /** How each decision of a meeting bears on an earlier one, by the meeting's server id. */
    decisionHistory: {
      get: history.get,
      clear: history.clear,
      /** The owner said that it isn't the same decision. */
      strip(priorMeetingId: string, priorKey: string): void {
        history.filter(({ prior }) => {
          const { meetingId, priorKey: key } = recordIn(prior);
          return meetingId !== priorMeetingId || key !== priorKey;
        });
      },
    },
    minutesCards: { get: cards.get, clear: cards.clear },
  };
}

/** Lists by meeting id, null where a meeting has none; beyond `most` meetings the one that was noted longest ago goes. */
function byMeeting<Item>(most: number) {
  const lists = new Map<string, Item[] | null>();
  return {
    get: (id: string): Item[] | null => lists.get(id) ?? null,
    has: (id: string): boolean => lists.has(id),
    clear: () => lists.clear(),
    note(id: string, list: Item[] | undefined, isWhole: boolean): void {
      if (!list && !isWhole) return;
      lists.delete(id);
      lists.set(id, list ?? null);
      if (lists.size > most) lists.delete(lists.keys().next().value!);
    },
    filter(keep: (item: Item) => boolean): void {
      for (const [id, list] of lists) lists.set(id, list?.filter(keep) ?? null);
    },
  };
}
