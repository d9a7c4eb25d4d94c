import type { Capture } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";

type Paced = AudioContext & { setSinkId(sink: string | { type: "none" }): Promise<void> };

/**
 * The graph runs at the pace of the loudspeaker, or whatever plays the computer's sound. Where that one goes, or hangs, its
 * clock stands still, and not even the microphone is heard. Then a timer paces it, which loses sound on a busy computer,
 * until a device has come or gone.
 */
export function createPace(capture: Capture, changes: DeviceChanges) {
  /** The context's clock, and how many looks in a row have found it so: a busy computer halts it for a moment. */
  let seen = { time: -1, looks: 0 };
  let isByTimer = false;
  let examined = 0;

  async function paceBy(ctx: Paced, sink: "" | { type: "none" }): Promise<void> {
    isByTimer = sink !== "";
    seen.looks = 0;
    await ctx.setSinkId(sink);
    if (!capture.paused) await ctx.resume();
  }

  return {
    /** Called every second. */
    async keepPace(): Promise<void> {
      const ctx = capture.ctx as Paced | undefined;
      if (!ctx || !capture.live) return;
      const stands = !capture.paused && ctx.currentTime === seen.time;
      seen = { time: ctx.currentTime, looks: stands ? seen.looks + 1 : 0 };
      const isNews = changes.count() !== examined;
      // A device that goes is told before its sound ends.
      if (isByTimer || !changes.isRecent()) examined = changes.count();
      if (isByTimer && isNews) await paceBy(ctx, "");
      else if (!isByTimer && seen.looks >= 2) await paceBy(ctx, { type: "none" });
    },
  };
}
