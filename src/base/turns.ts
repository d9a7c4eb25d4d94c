/** Runs works one after the other, in the order they came. One that fails holds nobody up. */
export function createTurns() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(work: () => Promise<Result>): Promise<Result> => {
    const own = last.then(work, work);
    last = own;
    return own;
  };
}
