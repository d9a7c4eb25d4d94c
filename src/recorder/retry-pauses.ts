const PAUSES_MS = [500, 1000, 2000, 4000, 8000];
const LATER_MS = 15_000;

/** How long to wait before a lost sound is opened again, after so many tries in vain. */
export const pauseBeforeTry = (tries: number): number => PAUSES_MS[tries] ?? LATER_MS;

/** A fault that lasts longer than these tries is no passing one. */
export const isPassing = (tries: number): boolean => tries <= PAUSES_MS.length;

/** A system that says nothing for so long is asked again: some never answer one question, and the next one at once. */
export const PATIENCE_MS = 8000;
