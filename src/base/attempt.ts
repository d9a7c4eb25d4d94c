/** What `ask` answers, or undefined where it throws: for work whose failure must stop nothing else. */
export function attempt<Value>(ask: () => Value): Value | undefined {
  try {
    return ask();
  } catch {
    return undefined;
  }
}
