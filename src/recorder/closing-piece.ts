import type { Clock, Timer } from "../base/clock.ts";

type ClosingPieceDeps = {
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
  let awaited: { patience: Timer; came(): void } | undefined;
  let settled: Promise<void> | undefined;

  function arrived(): void {
    const piece = awaited;
    awaited = undefined;
    clock.clearTimeout(piece?.patience);
    piece?.came();
  }

  function lost(): void {
    if (!awaited) return;
    closeWithoutSound();
    arrived();
  }

  return {
    /** End was pressed: the page has been asked for its last piece. */
    expect(): void {
      const piece = new Promise<void>((came) => {
        awaited = { patience: clock.setTimeout(lost, PATIENCE_MS), came };
      });
      const mine = piece.then(recordingSettled).then(
        () => {},
        () => {},
      );
      settled = mine;
      void mine.then(() => {
        if (settled === mine) settled = undefined;
      });
    },
    /** The store has the last piece. */
    arrived,
    /** The page died after End: nothing more will come from it. */
    lost,
    isExpected: () => settled !== undefined,
    /** Resolves when a next meeting may be made. */
    settled: (): Promise<void> => settled ?? Promise.resolve(),
  };
}

export type ClosingPiece = ReturnType<typeof createClosingPiece>;
