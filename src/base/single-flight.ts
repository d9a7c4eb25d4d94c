/**
 * Lets one run of `run` happen at a time. A call during a run starts nothing: it waits for the running one and
 * gets `busy` of its result, or `busy` of nothing when it failed.
 */
export function singleFlight<Args extends unknown[], Result, Busy = undefined>(
  run: (...args: Args) => Result | Promise<Result>,
  busy?: (running: Result | undefined) => Busy,
) {
  let flight: Promise<Result> | undefined;
  const gate = async (...args: Args): Promise<Result | Busy> => {
    if (flight) {
      const result = await flight.catch(() => undefined);
      return busy?.(result) as Busy;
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
  return Object.assign(gate, { inFlight: () => flight !== undefined });
}
