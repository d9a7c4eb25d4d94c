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
 * Each number is a chord of three tones, one for each of its digits, so that a part of it tells it too. The chord
 * swells like syllables: a steady one would be taken for the room's noise and filtered out. It lasts a second and is
 * loud enough for the cutter; with three seconds from one number to the next each stands between pauses.
 */
export function soundOfNumbers({ from, to, everySeconds = 3, chordSeconds = 1 }: NumbersSound): Uint8Array {
  const each = Math.round(everySeconds * RATE);
  const sound = new Int16Array((to - from + 1) * each);
  for (let number = from; number <= to; number++) {
    const tones = tonesOf(number);
    // In the middle of its time: neither the first nor the last one touches an edge of the recording.
    const start = (number - from) * each + Math.floor((each - chordSeconds * RATE) / 2);
    for (let i = 0; i < chordSeconds * RATE; i++) {
      const second = i / RATE;
      const chord = tones.reduce((sum, tone) => sum + Math.sin(2 * Math.PI * tone * second), 0) / 3;
      sound[start + i] = 24_000 * chord * Math.abs(Math.sin(Math.PI * SYLLABLES * second));
    }
  }
  return new Uint8Array(sound.buffer);
}

export type NumbersSound = {
  /** The first and the last number, 0 to 999. */
  from: number;
  to: number;
  everySeconds?: number;
  chordSeconds?: number;
};

export type HeardNumber = { number: number; start: number; end: number };

const RATE = 16_000;
const SYLLABLES = 4;
/** The lowest tone of each digit's ten, from the hundreds to the ones, and the step between them. */
const LOWEST = [500, 1150, 1900];
const STEP = 55;
const WINDOW = 1600;

/** The numbers in a piece of sound, each with its first and its last second. */
export function numbersHeard(pcm: Uint8Array): HeardNumber[] {
  const samples = new Int16Array(pcm.slice().buffer, 0, pcm.length >> 1);
  const heard: (HeardNumber & { windows: number })[] = [];
  for (let at = 0; at + WINDOW <= samples.length; at += WINDOW / 2) {
    const number = numberIn(samples.subarray(at, at + WINDOW));
    if (number === undefined) continue;
    const [start, end] = [at / RATE, (at + WINDOW) / RATE];
    const last = heard.at(-1);
    if (last?.number === number && start - last.end < 0.5)
      Object.assign(last, { end, windows: last.windows + 1 });
    else heard.push({ number, start, end, windows: 1 });
  }
  return heard.filter(({ windows }) => windows > 1).map(({ windows: _, ...number }) => number);
}

/** What the server writes for a number, and the numbers in a text that holds such words. */
export const wordsFor = (number: number, language = "en"): string =>
  language === "ar" ? `الرقم ${number}.` : `Number ${number}.`;
export const numbersIn = (text: string): number[] =>
  [...text.matchAll(/(?:number|الرقم) (\d+)/gi)].map(([, digits]) => Number(digits));

function tonesOf(number: number): number[] {
  const digits = String(number).padStart(3, "0");
  return LOWEST.map((lowest, i) => lowest + STEP * Number(digits[i]));
}

/** The number whose three tones stand out of this moment; none in silence, noise and speech. */
function numberIn(samples: Int16Array): number | undefined {
  let all = 0;
  for (const sample of samples) all += sample * sample;
  if (all / samples.length < 100 ** 2) return undefined;
  let number = 0;
  let inTones = 0;
  for (const lowest of LOWEST) {
    const powers = Array.from({ length: 10 }, (_, digit) => powerOf(samples, lowest + STEP * digit));
    const strongest = Math.max(...powers);
    const digit = powers.indexOf(strongest);
    if (powers.some((power, i) => i !== digit && 4 * power > strongest)) return undefined;
    number = 10 * number + digit;
    inTones += strongest;
  }
  return inTones > all / 4 ? number : undefined;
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
