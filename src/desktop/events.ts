/** Typed listeners of one thing, called in the order in which they came. */
export function createEvents<Events extends Record<keyof Events, unknown[]>>() {
  const listeners: { [K in keyof Events]?: ((...args: Events[K]) => void)[] } = {};
  return {
    on<K extends keyof Events>(event: K, run: (...args: Events[K]) => void): void {
      (listeners[event] ??= []).push(run);
    },
    emit<K extends keyof Events>(event: K, ...args: Events[K]): void {
      for (const run of listeners[event] ?? []) run(...args);
    },
  };
}
