/**
 * Lets one run of `run` happen at a time. A call during a run starts nothing: it waits for the running one, and answers
 * nothing.
 */
export function singleFlight<Args extends unknown[], Result>(
  run: (...args: Args) => Result | Promise<Result>,
) {
  let flight: Promise<Result> | undefined;
  return async (...args: Args): Promise<Result | undefined> => {
    if (flight) {
      await flight.catch(() => {});
      return undefined;
    }
    // The run begins in a later turn, so that one which throws at once fails like any other.
    const own = Promise.resolve().then(() => run(...args));
    flight = own;
    try {
      return await own;
    } finally {
      flight = undefined;
    }
  };
}
