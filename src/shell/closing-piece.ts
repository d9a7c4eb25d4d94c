import type { Clock } from "../base/clock.ts";

export type ClosingPieceDeps = {
  clock: Clock;
  /** Gives the store an empty last piece, so that the meeting is finished with what it has. */
  closeWithoutSound(): void;
  /** The whole-meeting recording has written its last frames, or has given up on them. */
  recordingSettled(): Promise<unknown>;
};

const PATIENCE_MS = 10_000;

/**
 * Between End and the recorder page's last piece a meeting is neither recording nor finished. A next meeting must
 * not be made in that time: it would take the page away before its last words, and the last piece with it.
 */
export function createClosingPiece({ clock, closeWithoutSound, recordingSettled }: ClosingPieceDeps) {
  let waiting: { arrived(): void; settled: Promise<void> } | null = null;

  return {
    /** End was pressed: the page has been asked for its last piece. */
    expect(): void {
      let arrived = () => {};
      const piece = new Promise<void>((resolve) => {
        arrived = resolve;
      });
      const timer = clock.setTimeout(() => {
        closeWithoutSound();
        arrived();
      }, PATIENCE_MS);
      const mine = {
        arrived,
        settled: piece
          .then(() => clock.clearTimeout(timer))
          .then(() => recordingSettled())
          .then(
            () => {},
            () => {},
          ),
      };
      waiting = mine;
      void mine.settled.then(() => {
        if (waiting === mine) waiting = null;
      });
    },
    /** The store has the last piece. */
    arrived: () => waiting?.arrived(),
    /** The page died after End: nothing more will come from it. */
    lost(): void {
      if (!waiting) return;
      closeWithoutSound();
      waiting.arrived();
    },
    isExpected: () => waiting !== null,
    /** Resolves when a next meeting may be made. */
    settled: (): Promise<void> => waiting?.settled ?? Promise.resolve(),
  };
}
