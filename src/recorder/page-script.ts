/**
 * Turns a function into a script for a page. The page gets the function's text alone, so it may use nothing but
 * its own arguments and the page's globals: no import and no constant of its file. Arguments are plain data, or
 * functions that keep to the same rule.
 */
export function pageScript<Args extends unknown[]>(run: (...args: Args) => unknown, ...args: Args): string {
  const given = args.map((arg) => (typeof arg === "function" ? `(${arg})` : JSON.stringify(arg))).join(", ");
  // When run from the sources, the compiler wraps named functions in this helper, which the page doesn't have.
  return `((__name) => (${run})(${given}))((named) => named)`;
}
