import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import type { People } from "./people.ts";
import { type Call, findRoute, OpenReply, type PersonCall, Refusal, Reply, type Routes } from "./route.ts";
import type { Sessions } from "./sessions.ts";
import type { Trouble, Troubles } from "./trouble.ts";

export type LoggedRequest = {
  method: string;
  path: string;
  /** 0: the connection was broken instead. */
  status: number;
  /** Everything that arrived. */
  body: Buffer;
};

type ServeDeps = {
  /** For everyone. */
  open: Routes<Call>;
  /** For who is signed in. */
  signedIn: Routes;
  sessions: Sessions;
  people: People;
  troubles: Troubles;
  /** Before an answer goes out, what it says must be kept. */
  save(): void;
  log: ((request: LoggedRequest) => void) | undefined;
};

type Answer = { reply: Reply | OpenReply; cut?: Trouble["cut"] };

/** Takes a request to its route, through the trouble that waits there, and its answer back. */
export function createServing({ open, signedIn, sessions, people, troubles, save, log }: ServeDeps) {
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const { pathname: path, searchParams } = new URL(`http://server${request.url}`);
    const method = request.method ?? "GET";
    const gone = new AbortController();
    response.on("close", () => gone.abort());
    const raw = await buffer(request).catch(() => undefined);
    if (!raw) return;

    const { headers } = request;
    const query = Object.fromEntries(searchParams);
    const call: Call = { params: {}, query, body: {}, raw, headers, signal: gone.signal };
    const { reply, cut } = await answer(method, path, call);
    log?.({ method, path, status: cut ? 0 : reply instanceof OpenReply ? 200 : reply.status, body: raw });
    if (gone.signal.aborted) return;
    if (cut === "before" || cut === "after") response.destroy();
    else if (reply instanceof OpenReply) reply.open(response);
    else send(response, reply, { isHalf: cut === "half", requestId: headers["x-request-id"] });
  };

  async function answer(method: string, path: string, call: Call): Promise<Answer> {
    try {
      const anyone = findRoute(open, method, path);
      const route = anyone ?? findRoute(signedIn, method, path);
      if (!route) throw new Refusal(404, "not_found");
      const { cut, status, code, lateMs, instead } = await troubles.meet(route.name);
      if (instead) return { reply: new OpenReply(instead) };
      if (status) throw new Refusal(status, code ?? "");
      if (cut === "before") return { cut, reply: new Reply(0) };
      Object.assign(call, { params: route.params, body: bodyOf(call) });
      const reply = await replyTo(() =>
        anyone ? anyone.run(call) : route.run(withPerson(call) as PersonCall),
      );
      await troubles.wait(lateMs);
      return { cut, reply };
    } catch (error) {
      return { reply: errorReply(error) };
    }
  }

  async function replyTo(run: () => unknown): Promise<Reply | OpenReply> {
    try {
      const said = await run();
      save();
      if (said instanceof Reply || said instanceof OpenReply) return said;
      return new Reply(said === undefined ? 204 : 200, said);
    } catch (error) {
      return errorReply(error);
    }
  }

  function withPerson(call: Call): PersonCall {
    const session = sessions.of(call);
    const person = people.byId(session.userId);
    if (!person) throw new Refusal(401, "unauthorized");
    return { ...call, session, person };
  }
}

/** Without a code it is the bare answer of something that stands before the server. */
function errorReply(error: unknown): Reply {
  if (!(error instanceof Refusal)) console.error(error);
  const { status, code, details } = error instanceof Refusal ? error : new Refusal(500, "internal");
  return new Reply(status, code ? { error: { code, message: code, details } } : undefined);
}

function bodyOf({ raw, headers }: Call): unknown {
  const type = headers["content-type"]?.split(";")[0];
  if (type === "application/x-www-form-urlencoded")
    return Object.fromEntries(new URLSearchParams(raw.toString()));
  if (type !== "application/json" || raw.length === 0) return {};
  try {
    return JSON.parse(raw.toString());
  } catch {
    throw new Refusal(400, "bad_request");
  }
}

function send(
  response: ServerResponse,
  { status, body, headers }: Reply,
  { isHalf, requestId }: { isHalf: boolean; requestId: string | string[] | undefined },
): void {
  const text = Buffer.from(body === undefined ? "" : JSON.stringify(body));
  response.writeHead(status, {
    ...(text.length > 0 && { "content-type": "application/json", "content-length": text.length }),
    ...(requestId && { "x-request-id": requestId }),
    ...headers,
  });
  if (isHalf) response.write(text.subarray(0, text.length / 2), () => response.destroy());
  else response.end(text);
}
