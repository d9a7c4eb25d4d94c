import type { MicEvidence } from "../record/index.ts";

export const MIC = {
  /** Blocks of 128 samples at 16 kHz. */
  blocksPerSecond: 125,
  /** How far above the room's floor a second must be to be active. */
  riseDb: 3,
  /** Noise suppression pushes quiet rooms near zero; below this, everything is the floor. */
  minDb: -70,
  floorWindowS: 300,
  silentDb: -120,
};

export type MicTracker = {
  /** Takes the level of one block (its root mean square); true when it closed an active second. */
  push(level: number): boolean;
  evidence(): Required<MicEvidence>;
};

/**
 * Tells the seconds in which the room made sound from those in which it didn't, by their level alone. A fan is
 * flat and never active; speech is, a few decibels above any noise. The recorder page gets this function's own
 * text, so it uses nothing but its argument.
 */
export function createMicActivity(mic: typeof MIC): MicTracker {
  let [sum, blocks, seconds, activeSeconds, lastActive] = [0, 0, 0, 0, 0];
  let [levelDb, peakDb, floorDb] = [mic.silentDb, mic.silentDb, mic.silentDb];
  const history: number[] = [];

  function closeSecond(): boolean {
    const mean = sum / blocks;
    [sum, blocks] = [0, 0];
    levelDb = mean > 0 ? Math.max(mic.silentDb, 10 * Math.log10(mean)) : mic.silentDb;
    history.push(levelDb);
    if (history.length > mic.floorWindowS) history.shift();
    floorDb = Math.max(mic.minDb, Math.min(...history));
    seconds++;
    const isActive = levelDb >= mic.minDb && levelDb >= floorDb + mic.riseDb;
    if (isActive) {
      activeSeconds++;
      lastActive = seconds;
      peakDb = mic.silentDb;
    } else peakDb = Math.max(peakDb, levelDb);
    return isActive;
  }

  return {
    push(level) {
      const loudness = level > 0 && Number.isFinite(level) ? level : 0;
      sum += loudness * loudness;
      return ++blocks >= mic.blocksPerSecond && closeSecond();
    },
    evidence: () => ({
      seconds,
      activeS: activeSeconds,
      quietS: seconds - lastActive,
      floorDb: Math.floor(floorDb + 0.5),
      levelDb: Math.floor(levelDb + 0.5),
      peakDb: Math.floor(peakDb + 0.5),
    }),
  };
}
