import { attempt } from "../base/attempt.ts";

/**
 * Keeps back what asks to be shown during the start, such as an opened file, until the window has its first screen, which
 * would otherwise cover it.
 */
export function createFirstView() {
  const waiting: (() => void)[] = [];
  let isDecided = false;
  return {
    isDecided: () => isDecided,
    decide(): void {
      isDecided = true;
      for (const show of waiting.splice(0)) attempt(show);
    },
    after: (show: () => void): void => void (isDecided ? show() : waiting.push(show)),
  };
}
