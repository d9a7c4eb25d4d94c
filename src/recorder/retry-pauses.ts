const PAUSES_MS = [500, 1000, 2000, 4000, 8000];
const LATER_MS = 15_000;

/** How long to wait before a lost sound is opened again, after so many tries in vain. */
export const pauseBeforeTry = (tries: number): number => PAUSES_MS[tries] ?? LATER_MS;
