import { type Capture, isLive } from "./capture.ts";

/** The sound of this last moment is still on its way to the cutter, longer on a busy computer. */
const ON_ITS_WAY_MS = 300;

/** Pause and Resume in the recorder page: nothing is heard in between. */
export function createPausing(capture: Capture, reopenMicrophone: () => unknown) {
  function enableTracks(enabled: boolean): void {
    for (const stream of [capture.mic, capture.sys])
      for (const track of stream?.getAudioTracks() ?? []) track.enabled = enabled;
  }

  return {
    /** Without its context the page cuts nothing, and its clocks stand still as well. */
    pause(): boolean {
      if (!capture.ctx || !capture.live) return false;
      if (capture.paused) return true;
      capture.paused = true;
      enableTracks(false);
      void capture.ctx.suspend();
      // The pause may last over lunch, and what was said before it lies nowhere but here. The end of its last word
      // must come along, or it would stand with what is said after the pause.
      setTimeout(() => capture.paused && capture.live && capture.seg?.handOver(), ON_ITS_WAY_MS);
      return true;
    },
    resume(): boolean {
      if (!capture.live || !capture.paused) return false;
      capture.paused = false;
      enableTracks(true);
      capture.ctx?.resume().catch(() => {});
      // A headset was put away meanwhile: until that is noticed, the first words would be lost.
      if (!isLive(capture.mic)) void reopenMicrophone();
      return true;
    },
  };
}
