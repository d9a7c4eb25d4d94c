import type { Meetings } from "./meetings.ts";

type Operation<Args extends unknown[], Result> = (...args: Args) => Result;

/**
 * What a capability adds to the store's operations: each function runs in the operation's place and calls `next`
 * for the operation itself. Without that call it replaces it.
 */
export type Additions = {
  [Name in keyof Meetings]?: Meetings[Name] extends Operation<infer Args, infer Result>
    ? (store: Meetings, next: Operation<Args, Result>, ...args: Args) => Result
    : never;
};

type AnyOperation = Operation<unknown[], unknown>;
type AnyAddition = (store: unknown, next: AnyOperation, ...args: unknown[]) => unknown;

/**
 * Adds to operations of the class it is called on, before the one store is made. Each name is added once: a second
 * call changes nothing and answers false.
 */
export function around(this: typeof Meetings, name: string, additions: Additions): boolean {
  if (this.added.has(name)) return false;
  this.added = new Set([...this.added, name]);
  const operations = this.prototype as unknown as Record<string, AnyOperation>;
  for (const [operation, addition] of Object.entries(additions) as [string, AnyAddition][]) {
    const before = operations[operation]!;
    operations[operation] = function (this: unknown, ...args) {
      return addition(this, (...given) => before.apply(this, given), ...args);
    };
  }
  return true;
}
