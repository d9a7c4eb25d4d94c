import { attempt } from "../base/attempt.ts";

/** What is to be shown before it is known where: it follows the window's first view. */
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
