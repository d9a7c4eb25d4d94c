import type { DesktopPage } from "../../src/desktop/index.ts";
import type { Span } from "./numbers-said.ts";

/** How the system answers for its own sound, in seconds since the microphone was opened. */
export type Answers = {
  /** The first answer takes so long. */
  first: number;
  /** The sound ends, and can't be had again before the second moment. */
  away: [from: number, to: number][];
};
/** The other side of a call: their sound as a WAV file's samples in Base64. */
export type Others = { sound: string; answers: Answers };
/** When they could be heard, and what the windows said about that. */
export type OthersHeard = { heard: Span[]; claims: Claim[] };
export type Claim = { at: number; says: string };

/** They speak half a turn after the microphone, and go on speaking whether anybody listens or not. */
export const OTHERS_LATER_MS = 1500;

/** The recorder page gets their voices when it asks for the computer's sound. */
export async function letSpeak(page: DesktopPage, { sound, answers }: Others): Promise<void> {
  await page.run(`{
    const answers = ${JSON.stringify(answers)};
    const bytes = Uint8Array.from(atob("${sound}"), (sign) => sign.charCodeAt(0));
    const samples = Float32Array.from(new Int16Array(bytes.buffer), (sample) => sample / 32768);
    const context = new AudioContext({ sampleRate: 16000 });
    const buffer = context.createBuffer(1, samples.length, 16000);
    buffer.copyToChannel(samples, 0);
    const voice = new AudioBufferSourceNode(context, { buffer });
    // A sound that goes nowhere stands still.
    voice.connect(new GainNode(context, { gain: 0 })).connect(context.destination);
    const others = (globalThis.others = { heard: [] });
    const secondsSince = () => (Date.now() - openedAt) / 1000;
    const isAway = () => answers.away.some(([from, to]) => secondsSince() >= from && secondsSince() < to);
    let isSpeaking = false;
    navigator.mediaDevices.getDisplayMedia = async () => {
      if (!isSpeaking) {
        isSpeaking = true;
        const late = secondsSince() - ${OTHERS_LATER_MS / 1000};
        voice.start(context.currentTime + Math.max(0, -late), Math.max(0, late));
        await new Promise((done) => setTimeout(done, 1000 * (answers.first - secondsSince())));
      }
      if (isAway()) throw new Error("The screen is dark.");
      const out = context.createMediaStreamDestination();
      voice.connect(out);
      // An answer that comes late may find them heard already: it was asked for once more.
      if (others.heard.at(-1)?.to !== Infinity) others.heard.push({ from: Date.now(), to: Infinity });
      const span = others.heard.at(-1);
      const watch = setInterval(() => {
        if (!isAway()) return;
        clearInterval(watch);
        span.to = Date.now();
        out.stream.getAudioTracks()[0].stop();
      }, 50);
      return out.stream;
    };
  }`);
}

/** A window looks once a second. */
const SOON_MS = 2500;

/** What a window said of their sound although it wasn't so, and whether they were missed for longer than they were away. */
export function faultsOfOthers({ heard, claims }: OthersHeard, { away }: Answers): string[] {
  const untrue = claims.filter(({ at, says }) => {
    const isHeard = heard.some(({ from, to }) => from <= at && to >= at - SOON_MS);
    const isMissed = !heard.some(({ from, to }) => from <= at - SOON_MS && to >= at);
    return says.includes("mic + system audio") ? !isHeard : says.includes("mic only") && !isMissed;
  });
  const begins = away.filter(([from]) => from === 0).length;
  const times =
    heard.length === away.length + 1 - begins ? [] : [`the others were heard ${heard.length} times`];
  return [...times, ...new Set(untrue.map(({ says }) => `a window said “${says}”, and it wasn't so`))];
}
