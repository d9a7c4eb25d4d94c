import { createServer, type IncomingHttpHeaders, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export type Seen = {
  /** As "GET /v1/me". */
  route: string;
  query: Record<string, string>;
  headers: IncomingHttpHeaders;
  /** The body: parsed where it is JSON. */
  body: unknown;
};

/** Anything but a record of these is sent as JSON with status 200. */
export class Reply {
  constructor(
    readonly status: number,
    readonly json?: unknown,
    readonly headers: Record<string, string> = {},
  ) {}
}

/** What a test's server does with a request. Undefined: it has written to the response itself, or never will. */
export type Script = (seen: Seen, response: ServerResponse) => unknown;

/** A server on this computer that answers as its test says, and remembers what it was asked. */
export async function scriptedServer(t: { after(run: () => void): void }, script: Script) {
  const seen: Seen[] = [];
  const server = createServer(async (request, response) => {
    const parts: Buffer[] = [];
    for await (const part of request) parts.push(part);
    const url = new URL(request.url!, "http://here");
    const body = Buffer.concat(parts);
    const isJson = request.headers["content-type"] === "application/json";
    const now: Seen = {
      route: `${request.method} ${url.pathname}`,
      query: Object.fromEntries(url.searchParams),
      headers: request.headers,
      body: isJson ? JSON.parse(body.toString()) : body.length > 0 ? body : undefined,
    };
    seen.push(now);
    const said = await script(now, response);
    if (said === undefined) return;
    const { status, json, headers } = said instanceof Reply ? said : new Reply(200, said);
    response.writeHead(status, headers).end(json === undefined ? undefined : JSON.stringify(json));
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  t.after(() => {
    server.close();
    server.closeAllConnections();
  });
  const { port } = server.address() as AddressInfo;
  return { url: `http://127.0.0.1:${port}`, seen, routes: () => seen.map(({ route }) => route) };
}
