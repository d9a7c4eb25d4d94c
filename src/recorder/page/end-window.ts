import type { Capture } from "./capture.ts";
import type { MixedBlock } from "./mixer.ts";

const RATE = 16_000;
/** One minute is far more than the time to take End back. */
const CAP = 60 * RATE;

/**
 * End can be taken back for a few seconds. Until then nothing may be cut, recorded or sent, and nothing may be
 * lost: the blocks of sound wait before the cutter. Passing → holding → passing again, or closed for good.
 */
export function createEndWindow(capture: Pick<Capture, "live">, pass: (block: MixedBlock) => void) {
  /** The blocks held back; undefined while they pass. */
  let held: MixedBlock[] | undefined;
  let samples = 0;
  let isClosed = false;

  /** Answers what was held, and its seconds. */
  function letGo(): { blocks: MixedBlock[]; seconds: number } {
    const was = { blocks: held ?? [], seconds: samples / RATE };
    held = undefined;
    samples = 0;
    return was;
  }

  return {
    take(block: MixedBlock): void {
      if (isClosed) return;
      if (!held) pass(block);
      else if (samples < CAP) {
        held.push(block);
        samples += block.samples.length;
      }
    },
    /** Holds the sound back from now on; answers whether it does. */
    holdEnd(): boolean {
      if (!capture.live || isClosed) return false;
      held ??= [];
      return true;
    },
    /** Gives the cutter what was held, before anything newer can reach it; answers its seconds. */
    releaseEnd(): number {
      const { blocks, seconds } = letGo();
      for (const block of blocks) pass(block);
      return seconds;
    },
    /** Throws away what was held and lets nothing more through; answers the seconds dropped. */
    dropEnd(): number {
      isClosed = true;
      return letGo().seconds;
    },
  };
}
