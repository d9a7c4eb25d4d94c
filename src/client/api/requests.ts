import type { Given } from "../answers/fields.ts";

/** One logical request: it may go out twice when the first was refused for a token that had run out. */
export type ApiRequest = {
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  path: string;
  query?: Query;
  /** Sent as JSON. */
  body?: unknown;
  raw?: { contentType: string; data: Uint8Array };
  /** False: without a token, and so without a refresh. */
  auth?: false;
  timeoutMs?: number | undefined;
  signal?: AbortSignal | undefined;
  /** Another server for this request only. */
  base?: string | undefined;
  headers?: Record<string, string>;
  /** The meeting whose words or sound it carries: they may have to stay here, up to the last moment. */
  about?: string;
};

/** Values that are absent, null or empty are left out. */
export type Query = Record<string, string | number | null | undefined>;

/**
 * How an endpoint asks; it reads what the answer holds. A broken answer is a failed call, whatever its status: a page of
 * something on the way says nothing of what the server has done.
 */
export type Requests = {
  /** Null where the server has nothing to add to its yes. */
  send(request: ApiRequest): Promise<Given | null>;
  /** An empty answer fails, too: its caller would take it for an account without content. */
  record(request: ApiRequest): Promise<Given>;
  /** Without a list of items the call has failed. */
  list(request: ApiRequest): Promise<Given>;
};

/** A path whose values can't become anything but one segment of it. */
export function path(parts: TemplateStringsArray, ...values: (string | number)[]): string {
  return String.raw({ raw: parts }, ...values.map(encodeURIComponent));
}

/** A sequence number or an index: whole, and 0 for what is no number. */
export function whole(value: number): number {
  return Math.trunc(value) || 0;
}

/** How long a call may take whose answer the server holds back until there is news. */
export function longPollMs(waitS: number | undefined): number | undefined {
  return waitS ? (waitS + 15) * 1000 : undefined;
}
