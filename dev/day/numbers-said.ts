/**
 * What a microphone was told while a meeting recorded. Its sound carries a number every three seconds, after three
 * seconds of silence, and each number fills the second second of its three.
 */
export type Microphone = {
  /** Its first number. */
  from: number;
  /** Two who speak in turn say every other number each. */
  step?: number;
  openedAt: number;
  endedAt: number;
  /** The application was killed: what the recorder page had not handed over yet is gone with it. */
  killed?: boolean;
  /** Nothing was recorded meanwhile. */
  pauses: Span[];
  /** The lid was closed: the sound stood still, too. */
  sleeps: Span[];
};
export type Span = { from: number; to: number };

export const LEAD_IN_S = 3;
export const EVERY_S = 3;

/** A press takes a moment to reach the recorder, and a computer that is busy a moment more. */
const SLACK_MS = 900;
/** The longest utterance that may lie in the recorder page alone. */
const UTTERANCE_MS = 13_000;

type Found = { missing: number[]; torn: number[]; twice: number[]; outOfOrder: number[]; unsaid: number[] };

/** Holds the numbers of a transcript, and those that stand there only in part, against what was said. */
export function compare(microphones: Microphone[], heard: number[], torn: number[] = []): Found {
  const surely = new Set<number>();
  const perhaps = new Set<number>();
  for (const microphone of microphones) {
    const { from, step = 1, openedAt, endedAt, killed, pauses } = microphone;
    const end = killed ? endedAt - UTTERANCE_MS : endedAt;
    for (let number = from; ; number += step) {
      const second = LEAD_IN_S + ((number - from) / step) * EVERY_S + 1;
      const [begins, ends] = [second, second + 1].map((at) => clockAt(microphone, openedAt + 1000 * at));
      if (begins! > endedAt + SLACK_MS) break;
      perhaps.add(number);
      const isClear = pauses.every((pause) => ends! + SLACK_MS < pause.from || begins! - SLACK_MS > pause.to);
      if (isClear && ends! + SLACK_MS < end) surely.add(number);
      if (pauses.some((pause) => begins! - SLACK_MS > pause.from && ends! + SLACK_MS < pause.to))
        perhaps.delete(number);
    }
  }
  const seen = new Set(heard);
  return {
    missing: [...surely].filter((number) => !seen.has(number)),
    torn: torn.filter((number) => surely.has(number)),
    twice: [...seen].filter((number) => heard.filter((one) => one === number).length > 1),
    outOfOrder: heard.filter((number, i) => i > 0 && number < heard[i - 1]!),
    unsaid: [...seen].filter((number) => !perhaps.has(number)),
  };
}

/** When the clock on the wall showed this moment of the sound, which stands still while the computer sleeps. */
function clockAt({ sleeps }: Microphone, soundAt: number): number {
  let at = soundAt;
  for (const { from, to } of sleeps) if (at > from) at += to - from;
  return at;
}
