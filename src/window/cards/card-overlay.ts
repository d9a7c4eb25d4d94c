import type { Clock, Timer } from "../../base/clock.ts";
import { type GivenAnswer, parseCard, type ServerCard } from "../../cards/index.ts";
import type { CardEntry } from "../../client/index.ts";
import type { DrawnCard } from "../../ui/index.ts";

/** For so long an answer that was given here counts, whatever the server's list says of its card. */
const SETTLE_MS = 20_000;
/** A card that was put off comes back a moment after its time, when the next state surely draws it. */
const BACK_MS = 250;

type Learned = Partial<Pick<ServerCard, "answers" | "state" | "collapsed">> & {
  /** It has left and stays away. */
  isHidden?: true;
  /** It was put off until then. */
  until?: number;
  at: number;
};

const keyOf = (meetingId: string, cardId: string) => `${meetingId.toLowerCase()}|${cardId}`;
/** Whether an answer only opens or folds a card. */
export const isFold = (action: string) => action === "expand" || action === "collapse";

type Answer = GivenAnswer & { undo?: true };
type Answered = Pick<DrawnCard, "answers" | "collapsed">;

/** The card as it stands after an answer that leaves it where it is. */
function answered({ answers, collapsed }: Answered, { action, option, undo }: Answer): Answered {
  if (isFold(action)) return { answers, collapsed: action === "collapse" };
  const others = answers.filter((answer) => answer.action !== action);
  return { answers: undo ? others : [...others, { action, ...(option && { option }) }], collapsed };
}

/** What this run knows of cards that the server's lists don't show yet: answers just given, and cards that left with one. */
export function createCardOverlay({ clock, push }: { clock: Clock; push(): void }) {
  const learned = new Map<string, Learned>();
  /** Folded cards that the person has opened here. */
  const opened = new Set<string>();
  const timers = new Set<Timer>();

  const isAway = ({ isHidden, until = 0 }: Learned) => isHidden || until > clock.now();

  /** What is known of a card, as long as it counts. */
  function freshOf(key: string): Learned | undefined {
    const known = learned.get(key);
    if (!known || isAway(known) || clock.now() - known.at <= SETTLE_MS) return known;
    learned.delete(key);
    return undefined;
  }

  function putOff(key: string, until: number): void {
    learned.set(key, { ...learned.get(key), until, at: clock.now() });
    const left = until - clock.now();
    if (left <= 0) return;
    const timer = clock.setTimeout(() => {
      timers.delete(timer);
      push();
    }, left + BACK_MS);
    timers.add(timer);
  }

  return {
    /** The card with all that was answered to it; `owed`: what the server has yet to hear. Null: it has left. */
    draw(card: ServerCard, meetingId: string, owed: CardEntry[]): DrawnCard | null {
      const key = keyOf(meetingId, card.id);
      const known = freshOf(key);
      if ((known && isAway(known)) || owed.some(({ leaves }) => leaves)) return null;
      const { answers = card.answers, state = card.state, collapsed = card.collapsed } = known ?? {};
      const now = owed.reduce<Answered>(answered, { answers, collapsed });
      return { ...card, ...now, state, ...(opened.has(key) && !now.collapsed && { reopened: true }) };
    },
    /** The person opens or folds a card. */
    setOpen(meetingId: string, cardId: string, isOpen: boolean): void {
      if (isOpen) opened.add(keyOf(meetingId, cardId));
      else opened.delete(keyOf(meetingId, cardId));
    },
    /** The server took an answer. `reply` is the card as it now stands; `shown` as it was drawn. */
    settle(entry: CardEntry, reply: unknown, isGone: boolean, shown: () => ServerCard | null): void {
      const { serverMeetingId, cardId, leaves, seconds, createdAt } = entry;
      const key = keyOf(serverMeetingId, cardId);
      const at = clock.now();
      const { card } = parseCard(reply);
      const before = card || leaves ? null : shown();
      if (leaves && seconds) putOff(key, createdAt + seconds * 1000);
      else if (leaves || isGone) learned.set(key, { isHidden: true, at });
      else if (card) {
        const { answers, state, collapsed } = card;
        learned.set(key, { answers, state, collapsed, at });
      } else if (before) {
        const known = learned.get(key);
        learned.set(key, { ...known, ...answered({ ...before, ...known }, entry), at });
      }
    },
    clear(): void {
      for (const timer of timers) clock.clearTimeout(timer);
      timers.clear();
      learned.clear();
      opened.clear();
    },
  };
}
