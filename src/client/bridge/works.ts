/** Keeps count of what runs without anybody waiting for it, so that a test can wait for its end after all. */
export function createWorks() {
  const running = new Set<Promise<unknown>>();
  return {
    track<Result>(work: Promise<Result>): Promise<Result> {
      const end = () => running.delete(work);
      running.add(work);
      work.then(end, end);
      return work;
    },
    /** Also waits for what the running works start. */
    async idle(): Promise<void> {
      while (running.size > 0) await Promise.allSettled(running);
    },
  };
}

export type Track = ReturnType<typeof createWorks>["track"];
