import type { Capture } from "./capture.ts";

/** The sound of this last moment is still on its way to the cutter, longer on a busy computer. */
const ON_ITS_WAY_MS = 300;

export function createPausing(capture: Capture) {
  function enableTracks(enabled: boolean): void {
    for (const stream of [capture.mic, capture.sys])
      for (const track of stream?.getAudioTracks() ?? []) track.enabled = enabled;
  }

  return {
    /** Without its context the page cuts nothing, so the cutter's clock stands still as well. */
    pause(): boolean {
      if (!capture.ctx || !capture.live || capture.pausedAt !== undefined) return false;
      capture.pausedAt = performance.now();
      enableTracks(false);
      void capture.ctx.suspend();
      // The pause may last over lunch, and what was said before it lies nowhere but here. The end of its last word
      // must come along, or it would stand with what is said after the pause.
      setTimeout(() => capture.pausedAt !== undefined && capture.seg?.handOver(), ON_ITS_WAY_MS);
      return true;
    },
    /**
     * Takes the pause out of the page's recorded time. A meeting that stops needs only that, without sound again:
     * `finish` does the rest.
     */
    resume(hearsAgain = true): boolean {
      if (capture.pausedAt === undefined) return false;
      capture.started += performance.now() - capture.pausedAt;
      capture.pausedAt = undefined;
      if (!hearsAgain) return true;
      enableTracks(true);
      // A meeting that ends at once closes its context first.
      if (capture.live) capture.ctx?.resume().catch(() => {});
      return true;
    },
  };
}
