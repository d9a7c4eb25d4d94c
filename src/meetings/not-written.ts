/** For an operation that the store announces before it can do it. */
export function notWritten(operation: string): never {
  throw new Error(`${operation} can't be done yet`);
}
