import { breathe } from "../base/breathe.ts";

type RebuildsDeps = {
  /** The work on one vault, in small steps. */
  rebuild(vault: string): Iterable<void>;
  onFailure(error: unknown): void;
};

/** A recording may run: other work waits no longer than this. */
const TURN_MS = 5;

/**
 * Rebuilds vaults one after the other, in the background. One that changes meanwhile is begun again; while many
 * meetings are written, all wait for the last of them.
 */
export function createRebuilds({ rebuild, onFailure }: RebuildsDeps) {
  const due = new Set<string>();
  let running: Promise<void> | undefined;
  let current: string | undefined;
  let holders = 0;
  let isStopped = false;

  function ask(vault: string): void {
    due.add(vault);
    start();
  }

  function start(): void {
    if (running || holders > 0 || due.size === 0 || isStopped) return;
    running = run().finally(() => {
      running = undefined;
      start();
    });
  }

  async function run(): Promise<void> {
    await breathe();
    for (const vault of due) {
      if (holders > 0 || isStopped) return;
      due.delete(vault);
      current = vault;
      try {
        if (!(await build(vault))) due.add(vault);
      } catch (error) {
        onFailure(error);
      }
      current = undefined;
    }
  }

  /** Answers false when what it read is out of date. */
  async function build(vault: string): Promise<boolean> {
    let began = performance.now();
    for (const _step of rebuild(vault)) {
      if (performance.now() - began < TURN_MS) continue;
      await breathe();
      if (due.has(vault) || holders > 0 || isStopped) return false;
      began = performance.now();
    }
    return true;
  }

  return {
    ask,
    /** Answers how to go on. */
    hold(): () => void {
      let isHeld = true;
      holders++;
      return () => {
        if (isHeld) holders--;
        isHeld = false;
        start();
      };
    },
    async settled(): Promise<void> {
      while (running) await running;
    },
    /** The run ends: what is still due is done at once. */
    stop(): void {
      isStopped = true;
      if (current) due.add(current);
      for (const vault of due)
        try {
          for (const _step of rebuild(vault));
        } catch (error) {
          onFailure(error);
        }
    },
  };
}
