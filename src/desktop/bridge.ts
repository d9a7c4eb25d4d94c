/**
 * What a host gives a bridge script: the only way from a page to the main process. The script itself runs before
 * the page's own scripts, publishes the few functions that its page may call, and keeps the rest to itself.
 */
export type BridgePort = {
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, run: (...args: unknown[]) => void): void;
  /** Puts an object of functions on the page's `window`. */
  expose(name: string, api: Record<string, unknown>): void;
  /** The words given with the window's page options. */
  arguments: string[];
};

/** The host defines this global for the time in which the bridge script runs. */
declare global {
  var bridgePort: BridgePort;
}
