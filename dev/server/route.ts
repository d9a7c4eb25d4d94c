import type { IncomingHttpHeaders, ServerResponse } from "node:http";
import type { Person, Session } from "./store.ts";

/** One request, read whole. */
export type Call = {
  params: Record<string, string>;
  query: Record<string, string | undefined>;
  /** Parsed JSON or form fields; an empty record for a request without any. */
  body: unknown;
  raw: Buffer;
  headers: IncomingHttpHeaders;
  /** The client has gone away. */
  signal: AbortSignal;
};

/** The request of a signed-in person. */
export type PersonCall = Call & { person: Person; session: Session };

/** Answers what is sent as JSON; undefined is an answer without a body. */
type Handler<Given extends Call> = (call: Given) => unknown;

/** By method and path, as "PUT /v1/meetings/:id/segments/:seq". */
export type Routes<Given extends Call = PersonCall> = Record<string, Handler<Given>>;

/** An answer that is more than JSON with status 200. */
export class Reply {
  constructor(
    readonly status: number,
    readonly body?: unknown,
    readonly headers: Record<string, string> = {},
  ) {}
}

/** An answer that stays open: its route goes on writing. */
export class OpenReply {
  constructor(readonly open: (response: ServerResponse) => void) {}
}

/** The server says no. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    readonly details: Record<string, unknown> = {},
  ) {
    super(code);
  }
}

type Route<Given extends Call> = { name: string; params: Record<string, string>; run: Handler<Given> };

export function findRoute<Given extends Call>(
  routes: Routes<Given>,
  method: string,
  path: string,
): Route<Given> | undefined {
  const parts = path.split("/");
  for (const [name, run] of Object.entries(routes)) {
    const [wantedMethod, pattern] = name.split(" ") as [string, string];
    const wanted = pattern.split("/");
    if (wantedMethod !== method || wanted.length !== parts.length) continue;
    if (!wanted.every((part, i) => part.startsWith(":") || part === parts[i])) continue;
    const params = wanted.flatMap((part, i) =>
      part.startsWith(":") ? [[part.slice(1), decodeURIComponent(parts[i]!)]] : [],
    );
    return { name, params: Object.fromEntries(params), run };
  }
  return undefined;
}
