import type { MicEvidence } from "../../record/index.ts";

/** Blocks of 128 samples at 16 kHz. */
export const BLOCKS_PER_SECOND = 125;
/** How far above the room's floor a second must be to be active. */
const RISE_DB = 3;
/** Noise suppression pushes quiet rooms near zero; below this, everything is the floor. */
const MIN_DB = -70;
const FLOOR_WINDOW_S = 300;
const SILENT_DB = -120;

/**
 * Tells the seconds in which the room made sound from those in which it didn't, by their level alone. A fan is
 * flat and never active; speech is, a few decibels above any noise.
 */
export function createMicActivity() {
  let [sum, blocks, seconds, activeSeconds, lastActive] = [0, 0, 0, 0, 0];
  let [levelDb, peakDb, floorDb] = [SILENT_DB, SILENT_DB, SILENT_DB];
  const history: number[] = [];

  function closeSecond(): void {
    const mean = sum / blocks;
    [sum, blocks] = [0, 0];
    levelDb = mean > 0 ? Math.max(SILENT_DB, 10 * Math.log10(mean)) : SILENT_DB;
    history.push(levelDb);
    if (history.length > FLOOR_WINDOW_S) history.shift();
    floorDb = Math.max(MIN_DB, Math.min(...history));
    seconds++;
    if (levelDb >= MIN_DB && levelDb >= floorDb + RISE_DB) {
      activeSeconds++;
      lastActive = seconds;
      peakDb = SILENT_DB;
    } else peakDb = Math.max(peakDb, levelDb);
  }

  return {
    /** Takes the level of one block: its root mean square. */
    push(level: number): void {
      const loudness = level > 0 && Number.isFinite(level) ? level : 0;
      sum += loudness * loudness;
      if (++blocks === BLOCKS_PER_SECOND) closeSecond();
    },
    evidence: (): Required<MicEvidence> => ({
      seconds,
      activeS: activeSeconds,
      quietS: seconds - lastActive,
      floorDb: Math.floor(floorDb + 0.5),
      levelDb: Math.floor(levelDb + 0.5),
      peakDb: Math.floor(peakDb + 0.5),
    }),
  };
}
