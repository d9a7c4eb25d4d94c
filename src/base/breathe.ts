/** Lets everything else that waits have its turn of the event loop. */
export const breathe = (): Promise<void> => new Promise((next) => setImmediate(next));
