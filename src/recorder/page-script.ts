/**
 * Turns a function into a script for a page. The page gets the function's text alone, so it may use nothing but
 * its own arguments and the page's globals: no import and no constant of its file.
 */
export function pageScript<Args extends unknown[]>(run: (...args: Args) => unknown, ...args: Args): string {
  const given = args.map((arg) => JSON.stringify(arg)).join(", ");
  // When run from the sources, the compiler wraps named functions in this helper, which the page doesn't have.
  return `((__name) => (${run})(${given}))((named) => named)`;
}
