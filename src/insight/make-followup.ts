import type { Clock } from "../base/clock.ts";
import type { FollowupMaker, FollowupPass } from "../meetings/index.ts";
import {
  count,
  type EarlierMeeting,
  type FollowupCard,
  KINDS,
  LIVE_BAR,
  MAIN,
  type MeetingRecord,
  piecesOf,
  type TranscriptLine,
} from "../record/index.ts";
import { applyJudge, marksOf, parseFollowup, refOf } from "./followup-card.ts";
import { earlierData, followupPrompt, judgePrompt } from "./followup-prompts.ts";
import { withoutGone } from "./gone-meetings.ts";
import { pass as liveCards, modeOf } from "./live-cards.ts";
import { type LiveMode, liveOnly } from "./live-filter.ts";
import { peopleIn, recordsOf } from "./live-memory.ts";
import { readAhead } from "./read-ahead.ts";
import { forgetTexts } from "./remembered.ts";
import { nextAsk, split } from "./shown-or-held.ts";
import { markReworded, withoutInvented } from "./true-quotes.ts";
import { unsaidSource } from "./unsaid-words.ts";

export type FollowupMakerDeps = {
  clock: Pick<Clock, "now">;
  /** Which live cards there are, as the developer's variable says. */
  activeKinds?: string | undefined;
};

type Made = { card: FollowupCard; counts: Record<string, unknown> };

/** The reviewer gets what the proposal has left of the pass's time, and at least this. */
const REVIEW_MS = 20_000;

/** Makes the follow-up card on this computer: live ones by their own engine, the closing one by two passes. */
export function createFollowupMaker({ clock, activeKinds }: FollowupMakerDeps): FollowupMaker {
  const mode = modeOf(activeKinds);
  let livePasses = 0;

  async function live({ meeting, history, budgetMs, ask, isWanted, isGone }: FollowupPass) {
    livePasses++;
    try {
      const { earlier } = history;
      return await liveCards({ meeting, earlier, ms: budgetMs, ask, now: clock.now, isWanted, isGone });
    } finally {
      livePasses--;
    }
  }

  return async (given) => {
    if (given.final) {
      // A meeting that is over gets no more live cards, and what they remember of earlier ones needn't stay.
      delete given.meeting.live5;
      // The next meeting may run already: to read all its lines again at once would hold up its recording.
      if (livePasses === 0) forgetTexts();
    }
    const made =
      !given.final && mode === "h5"
        ? await live(given)
        : await twoPasses(given, clock, given.final || mode === "h5" ? null : mode);
    if (made)
      markReworded(
        made.card,
        linesOf(given.meeting).map(({ text }) => text),
      );
    return made && { counts: made.counts, settle: (now) => settled(given, made.card, now) };
  };
}

/** One request proposes candidates, another scores them. Nothing unscored is ever shown. */
async function twoPasses(
  given: FollowupPass,
  clock: Pick<Clock, "now">,
  live: LiveMode | null,
): Promise<Made | null> {
  const { meeting, text, lang, final, previous, elapsed, history, budgetMs, ask, isWanted } = given;
  const { earlier } = history;
  const until = clock.now() + budgetMs;
  const captured = final ? (meeting.summary?.actionItems ?? []) : [];
  const proposal = followupPrompt(meeting, text, lang, { prev: previous, final, earlier, captured, elapsed });
  const lines = linesOf(meeting);
  const lastLine = lines.reduce((last, { t }) => Math.max(last, t), 0);
  const proposed = parseFollowup(await ask(proposal.system, proposal.prompt, budgetMs), {
    elapsed: Math.max(elapsed, lastLine),
    marks: marksIn(text, lines),
    earlier,
  });
  if (!proposed) throw new Error("the model did not return a card");

  // A long meeting's notes leave out much that was said.
  const said = [...lines.map((line) => line.text), ...text.split("\n")];
  await readAhead(said);
  nameSources(proposed, earlier, { said, people: peopleIn(earlier, meeting) });
  const recorded = earlier.flatMap(({ title, date, summary, decisions, open }) => [
    ...[title, date, summary, ...decisions],
    ...open.map(({ task }) => task),
  ]);
  const honest = withoutInvented(proposed, [...said, ...recorded, meeting.title, meeting.date]);
  const { card: candidates, quiet } = live ? liveOnly(honest, live) : { card: honest, quiet: undefined };
  const counts = { proposed: count(candidates), cut: 0, ...(quiet && { quiet }) };
  if (counts.proposed === 0) return { card: candidates, counts };
  if (!isWanted()) return null;

  const review = judgePrompt(candidates, text, { final, earlier });
  const answer = await ask(review.system, review.prompt, Math.max(REVIEW_MS, until - clock.now()));
  const judged = applyJudge(candidates, answer, final ? {} : { bar: LIVE_BAR, prev: previous });
  if (!judged) throw new Error("the reviewer did not return scores");
  return { card: judged.card, counts: { ...counts, cut: judged.cut, scores: judged.scores } };
}

const linesOf = (meeting: MeetingRecord): TranscriptLine[] =>
  piecesOf(meeting).flatMap((piece) => piece.lines ?? []);

/** In the notes of a long meeting few marks begin a line; those of its own lines are as real. */
function marksIn(text: string, lines: readonly TranscriptLine[]): ReadonlySet<number> {
  const marks = marksOf(text);
  return marks.size > 0 ? new Set([...marks, ...lines.map(({ t }) => Math.floor(t))]) : marks;
}

/** What an item has of an earlier meeting waits for the owner and goes with that meeting, named by the model or not. */
function nameSources(
  card: FollowupCard,
  earlier: readonly EarlierMeeting[],
  known: { said: readonly string[]; people: readonly string[] },
): void {
  const summaries = earlierData(earlier).map(({ ref, summary = "" }) => ({ ref, text: summary }));
  const records = [...recordsOf(earlier), ...summaries];
  for (const kind of KINDS)
    for (const item of card[kind].filter(({ ref }) => !ref)) {
      const texts = [item[MAIN[kind]], item.why, item.note].flatMap((words) => words || []);
      const [source] = texts.flatMap((words) => unsaidSource(words, records, known) ?? []);
      const meeting = earlier.find(({ ref }) => ref === source?.ref);
      if (meeting) item.ref = refOf(meeting);
    }
}

/** What the owner has answered and deleted while the model worked counts. */
function settled({ meeting, history, isGone }: FollowupPass, made: FollowupCard, now: number) {
  const ranked = history.ranked.filter(({ id }) => !isGone(id));
  const { shown, held } = split(meeting, withoutGone(made, isGone), ranked, KINDS);
  return { card: { ...shown, held }, question: nextAsk(meeting, held, ranked, history.info, now) };
}
