import type { PageApi } from "./channels.ts";

/** The bridge script puts it on the page's `window` before any other script runs. */
export const { api } = window as unknown as { api: PageApi };
