/**
 * Numbers as sound, for trying the application without a speech model: what is missing from a transcript was lost
 * on the way and not misheard.
 *
 * ```ts
 * writeFileSync("numbers.wav", wavOf(soundOfNumbers({ from: 1, to: 200, everySeconds: 3 }))); // ten minutes
 * const { paths } = slowSpeech(folder, { perSecond: 0.5 }); // a speech server that reads them
 * numbersIn(readFileSync("Transcript.md", "utf8")); // [1, 2, 3, …]
 * ```
 *
 * Each number is a chord of three tones, one for each of its digits, so that a part of it tells it too. A fourth tone
 * rises with every tenth of the chord: where a piece ends in the middle of a number, both halves are heard, and only
 * the tenths tell them from sound that was sent twice, or from sound that is missing between them. The chord swells
 * like syllables: a steady one would be taken for the room's noise and filtered out. It lasts a second and is loud
 * enough for the cutter; with three seconds from one number to the next each stands between pauses.
 */
export function soundOfNumbers({ from, to, step = 1, everySeconds = 3 }: NumbersSound): Uint8Array {
  const each = Math.round(everySeconds * RATE);
  const sound = new Int16Array((Math.floor((to - from) / step) + 1) * each);
  for (let number = from; number <= to; number += step) {
    const tones = tonesOf(number);
    // In the middle of its time: neither the first nor the last one touches an edge of the recording.
    const start = ((number - from) / step) * each + Math.floor((each - RATE) / 2);
    let turned = 0;
    for (let i = 0; i < RATE; i++) {
      const second = i / RATE;
      turned += toneOf(TENTHS, Math.floor(10 * second)) / RATE;
      const chord = [...tones.map((tone) => tone * second), turned];
      const sum = chord.reduce((all, turns) => all + Math.sin(2 * Math.PI * turns), 0);
      sound[start + i] = 6000 * sum * Math.abs(Math.sin(Math.PI * SYLLABLES * second));
    }
  }
  return new Uint8Array(sound.buffer);
}

type NumbersSound = {
  /** The first and the last number, 0 to 999. */
  from: number;
  to: number;
  /** From one number to the next: of two who speak in turn, each says every other one. */
  step?: number;
  everySeconds?: number;
};

/** A number, and which part of it was heard, in hundredths. */
type Part = { number: number; from: number; to: number };
/** With its first and its last second in the piece. */
type HeardNumber = Part & { start: number; end: number };

const RATE = 16_000;
const SYLLABLES = 4;
/** The lowest tone of each digit's ten, from the hundreds to the ones, and that of the tenths. */
const DIGITS = [500, 1150, 1900];
const TENTHS = 2700;
const toneOf = (lowest: number, digit: number): number => lowest + 55 * digit;
const WINDOW = 1600;
const HOP = WINDOW / 5;
/** So many moments tell how far a number has come. */
const SURE = 5;
/** And so exactly, in seconds. */
const EXACT = 0.15;
/** So many hundredths a busy computer may lose, and the page's noise filter with them. */
const TORN = 30;

/**
 * The numbers in a piece of sound, each with its first and its last second. A busy computer loses a hundredth of a
 * second here and there, and the chord can't be read there: a number goes on until it goes back, or leaves more out.
 */
export function numbersHeard(pcm: Uint8Array): HeardNumber[] {
  const moments = momentsIn(new Int16Array(pcm.slice().buffer, 0, pcm.length >> 1));
  const heard: Moment[][] = [];
  moments.forEach((moment, i) => {
    const before = heard.at(-1) ?? [];
    const next = moments.slice(i, i + SURE).filter(({ number }) => number === moment.number);
    const goesOn =
      before[0]?.number === moment.number && Math.abs(begunAt(next) - begunAt(before.slice(-SURE))) < EXACT;
    if (goesOn) before.push(moment);
    else heard.push([moment]);
  });
  return heard
    .filter(({ length }) => length >= SURE)
    .map((number) => {
      const [start, end] = [number[0]!.at, number.at(-1)!.at + WINDOW / RATE];
      const from = Math.round(100 * (start - begunAt(number.slice(0, SURE))));
      const to = Math.round(100 * (end - begunAt(number.slice(-SURE))));
      return { number: number[0]!.number, from: Math.max(0, from), to: Math.min(100, to), start, end };
    });
}

/** `begun`: when the number would have begun, had nothing been cut or lost. */
type Moment = { at: number; number: number; begun: number };

/** The middle one: a broken moment tells nothing. */
function begunAt(moments: Moment[]): number {
  const sorted = moments.map(({ begun }) => begun).sort((a, b) => a - b);
  return (sorted[(sorted.length - 1) >> 1]! + sorted[sorted.length >> 1]!) / 2;
}

function momentsIn(samples: Int16Array): Moment[] {
  const moments: Moment[] = [];
  for (let at = 0; at + WINDOW <= samples.length; at += HOP) {
    const heard = numberIn(samples.subarray(at, at + WINDOW));
    if (!heard) continue;
    const { number, tenth } = heard;
    moments.push({ at: at / RATE, number, begun: (at + WINDOW / 2) / RATE - (tenth + 0.5) / 10 });
  }
  return moments;
}

/** What the server writes for a number. */
export function wordsFor({ number, from, to }: Part, language = "en"): string {
  const isWhole = from < 100 * EXACT && to > 100 * (1 - EXACT);
  if (language === "ar") return `الرقم ${number}${isWhole ? "" : `، من ${from} إلى ${to}`}.`;
  return `Number ${number}${isWhole ? "" : `, from ${from} to ${to}`}.`;
}

/**
 * The numbers in a text that holds such words. One that was cut in the middle counts once: its second half goes on
 * where the first one ended. Sound that was sent twice goes back, and its number stands there twice.
 */
export function numbersIn(text: string): number[] {
  const parts = partsIn(text);
  return parts
    .filter(({ number, from }, i) => {
      const before = parts[i - 1];
      return number !== before?.number || from < before.to - 100 * EXACT;
    })
    .map(({ number }) => number);
}

/** Those of which a good part is missing, at an end or in the middle. */
export function tornIn(text: string): number[] {
  const parts = partsIn(text).sort((a, b) => a.from - b.from);
  return [...new Set(numbersIn(text))].filter((number) => {
    let heardTo = 0;
    for (const { from, to } of parts.filter((part) => part.number === number))
      if (from - heardTo <= TORN) heardTo = Math.max(heardTo, to);
    return 100 - heardTo > TORN;
  });
}

function partsIn(text: string): Part[] {
  const words = text.matchAll(/(?:number|الرقم) (\d+)(?:[^\d.]+(\d+)[^\d.]+(\d+))?/gi);
  return [...words].map(([, number, from = 0, to = 100]) => ({
    number: Number(number),
    from: Number(from),
    to: Number(to),
  }));
}

function tonesOf(number: number): number[] {
  const digits = String(number).padStart(3, "0");
  return DIGITS.map((lowest, i) => toneOf(lowest, Number(digits[i])));
}

/** The number whose tones stand out of this moment, and its tenth; none in silence, noise and speech. */
function numberIn(samples: Int16Array): { number: number; tenth: number } | undefined {
  let all = 0;
  for (const sample of samples) all += sample * sample;
  if (all / samples.length < 100 ** 2) return undefined;
  let number = 0;
  let inTones = 0;
  for (const lowest of DIGITS) {
    const { digit, power, isAlone } = strongest(samples, lowest);
    if (!isAlone) return undefined;
    number = 10 * number + digit;
    inTones += power;
  }
  return inTones > all / 4 ? { number, tenth: strongest(samples, TENTHS).digit } : undefined;
}

function strongest(samples: Int16Array, lowest: number) {
  const powers = Array.from({ length: 10 }, (_, digit) => powerOf(samples, toneOf(lowest, digit)));
  const power = Math.max(...powers);
  const digit = powers.indexOf(power);
  return { digit, power, isAlone: powers.every((other, i) => i === digit || 4 * other <= power) };
}

/** The part of the samples' energy that lies at this tone. */
function powerOf(samples: Int16Array, tone: number): number {
  const turn = 2 * Math.cos((2 * Math.PI * tone) / RATE);
  let before = 0;
  let now = 0;
  for (let i = 0; i < samples.length; i++) {
    // Raised in the middle, or a strong tone would be heard beside itself.
    const weight = 1 - Math.cos((2 * Math.PI * i) / samples.length);
    [before, now] = [now, weight * samples[i]! + turn * now - before];
  }
  return (2 * (now * now + before * before - turn * now * before)) / samples.length;
}
