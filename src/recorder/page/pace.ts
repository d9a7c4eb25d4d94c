import { askSystem } from "./ask-system.ts";
import type { Capture } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";

type Sink = string | { type: "none" };
type Paced = AudioContext & { sinkId: Sink; setSinkId(sink: Sink): Promise<void> };

const TIMER: Sink = { type: "none" };

/** Begins to run by a timer: asking for a loudspeaker that hangs would halt the whole page for twenty seconds. */
export const pacedByTimer = (sampleRate: number): AudioContext =>
  new AudioContext({ sampleRate, sinkId: TIMER } as AudioContextOptions);

/** A tenth of a second, at 8 bits and 8 kHz. */
const SILENCE = `data:audio/wav;base64,${btoa(
  `RIFF\x44\x03\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\x20\x03\0\0${"\x80".repeat(800)}`,
)}`;

/** Fails while the loudspeaker hangs. A media element is the one thing that waits for it without halting the page. */
async function playSilence(): Promise<void> {
  const audio = new Audio(SILENCE);
  const played = new Promise((done) => {
    audio.onended = done;
    // A refusal is an answer, too.
    audio.play().catch(done);
  });
  try {
    await askSystem(played);
  } catch (error) {
    // A page that can't be seen may load nothing, which says nothing of the loudspeaker.
    if (audio.readyState > 0) throw error;
  } finally {
    // After ten seconds it would only pretend to play.
    audio.removeAttribute("src");
    audio.load();
  }
}

/**
 * The loudspeaker's clock drives the audio graph. When the loudspeaker goes or hangs, that clock stands still, and not even the
 * microphone is heard. Then a timer drives the graph, which loses sound on a busy computer: at the start until the loudspeaker
 * has played something, and after it has failed until a device has come or gone.
 */
export function createPace(capture: Capture, changes: DeviceChanges) {
  /** The context's clock, and for how many looks in a row it has stood still: a busy computer halts it for a moment. */
  let seen = { time: -1, looks: 0 };
  /** The count of device changes when the loudspeaker was last tried, or last worked. */
  let examined = -1;
  let isTrying = false;

  async function paceBy(ctx: Paced, sink: Sink): Promise<void> {
    seen.looks = 0;
    await askSystem(ctx.setSinkId(sink), 2000);
    if (!capture.paused) await ctx.resume();
  }

  async function tryLoudspeaker(ctx: Paced): Promise<void> {
    if (isTrying) return;
    isTrying = true;
    // Tried again and again, one that hangs would take the microphone along after half a minute.
    examined = changes.count();
    try {
      await playSilence();
      // A graph that changes its pace in a pause doesn't go on at its end.
      if (capture.paused) examined = -1;
      else await paceBy(ctx, "");
    } finally {
      isTrying = false;
    }
  }

  return {
    /** Called as a recording begins, and every second. */
    async keepPace(): Promise<void> {
      const ctx = capture.ctx as Paced | undefined;
      if (!ctx || !capture.live) return;
      if (capture.paused) {
        seen = { time: -1, looks: 0 };
        return;
      }
      const stands = ctx.currentTime === seen.time;
      seen = { time: ctx.currentTime, looks: stands ? seen.looks + 1 : 0 };
      const isByTimer = ctx.sinkId !== "";
      // A device that goes is told before its sound ends.
      if (!isByTimer && !changes.isRecent()) examined = changes.count();
      if (seen.looks >= 2) await paceBy(ctx, TIMER);
      else if (isByTimer && changes.count() !== examined) await tryLoudspeaker(ctx);
    },
  };
}
