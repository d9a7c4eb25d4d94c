import { breathe } from "../../base/breathe.ts";
import type { Summarizer } from "../../minutes/index.ts";
import {
  blankCard,
  type EarlierMeeting,
  type FollowupCard,
  type LiveCardState,
  type MeetingRecord,
  piecesOf,
  type StepCard,
} from "../../record/index.ts";
import type { LiveMode } from "../closing-card/live-filter.ts";
import { scrubLiveCards } from "../earlier-meetings/gone-meetings.ts";
import { flat } from "./live-counts.ts";
import type { Messages } from "./live-prompts.ts";
import { type StepResult, step } from "./live-step.ts";

type LivePassGiven = {
  meeting: MeetingRecord;
  earlier: readonly EarlierMeeting[];
  /** For each request to the model. */
  ms: number;
  ask: Summarizer;
  now(): number;
  /** Asked before each request, and once more at the end. */
  isWanted(): boolean;
  /** Whether an earlier meeting has been deleted since the pass began. */
  isGone(id: string): boolean;
};

type PassResult = {
  /** Every live card of the meeting so far. */
  card: FollowupCard;
  counts: ReturnType<typeof flat> & { costMicros: number };
};

/**
 * One pass of the live cards over a meeting that records; null when it was no longer wanted. A pass that fails leaves
 * the record as it was, so that the next one reads the same new lines again.
 */
export async function pass(given: LivePassGiven): Promise<PassResult | null> {
  const { meeting, earlier, ms, ask, now, isWanted, isGone } = given;
  const stored: LiveCardState = meeting.live5?.v === 1 ? meeting.live5 : { v: 1, s: null, usd: 0 };
  const lines = piecesOf(meeting).flatMap(({ lines }) => lines);
  let { usd } = stored;
  await breathe();

  let result: StepResult;
  try {
    result = await step(stored.s, {
      lines,
      earlier,
      now,
      async call(_kind, request) {
        if (!isWanted()) throw new Error("no longer wanted");
        const answer = await ask(request.system, request.user, ms);
        usd += usdOf(request, answer);
        await breathe();
        return answer;
      },
    });
  } catch (error) {
    if (!isWanted()) return null;
    throw error;
  }
  await breathe();
  if (!isWanted()) return null;

  meeting.live5 = { v: 1, s: result.state, usd };
  scrubLiveCards(meeting, isGone);
  return {
    card: cardOf(result.state.cards),
    counts: { ...flat(result.counts), costMicros: Math.round(usd * 1e6) },
  };
}

export function cardOf(cards: readonly StepCard[]): FollowupCard {
  const card = blankCard();
  for (const { kind, item } of cards) card[kind].push({ ...item });
  return card;
}

/** Which engine makes the live cards: this one ("h5"), or the two passes of the closing card with their filter. */
export function modeOf(value: string | undefined): LiveMode | "h5" {
  const mode = value?.trim().toLowerCase();
  if (mode === "all") return "all";
  return mode === "contradiction" || mode === "contradictions" ? "contradiction" : "h5";
}

/** US dollars for a million tokens; `hit` for what the provider still knows from the request before. */
const PRICE = { miss: 0.3, hit: 0.006, out: 1.2 };
/** So much of a request stands at the beginning of the one before. */
const HIT = 0.9;

/** About so many tokens; Arabic takes more of them. */
export function est(text: string): number {
  let arabic = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code >= 0x600 && code <= 0x6ff) arabic++;
  }
  return Math.ceil(arabic / 2.5 + (text.length - arabic) / 4);
}

export function usdOf({ system, user }: Messages, answer: string): number {
  const prompt = est(`${system}\n${user}`);
  const price = prompt * ((1 - HIT) * PRICE.miss + HIT * PRICE.hit) + est(answer) * PRICE.out;
  return price / 1e6;
}
