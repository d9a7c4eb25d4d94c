/** Asks something whose failure must cost nobody else anything: a failing answer is no answer. */
export function attempt<Value>(ask: () => Value): Value | undefined {
  try {
    return ask();
  } catch {
    return undefined;
  }
}
