import type { PageApi } from "./channels.ts";

/**
 * The way from the page of a small window to the main process. `small-windows-bridge.ts` puts it on the page's
 * `window` before any other script runs.
 */
export const { api } = window as unknown as { api: PageApi };
