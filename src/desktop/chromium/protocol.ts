import type { Readable, Writable } from "node:stream";

/** What the browser tells by itself; `session` names the page that it is about. */
export type BrowserEvent = { method: string; params: Record<string, unknown>; session?: string };

export type Protocol = {
  /** Commands are carried out in the order in which they are sent. */
  send<Answer = unknown>(method: string, params?: object, session?: string): Promise<Answer>;
  listen(run: (event: BrowserEvent) => void): () => void;
  /** Fails everything that still awaits an answer of this page: a page that is gone gives none. */
  giveUp(session: string, why: string): void;
  /** The browser has ended: nothing is answered any more. */
  end(why: string): void;
};

type Waiting = {
  resolve(answer: unknown): void;
  reject(error: Error): void;
  method: string;
  session?: string;
};
type Arrived = {
  id?: number;
  method?: string;
  params?: Record<string, unknown>;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
};

/** The browser's debugging protocol over a pair of pipes: JSON messages with a zero byte after each. */
export function createProtocol(toBrowser: Writable, fromBrowser: Readable): Protocol {
  let lastId = 0;
  const waiting = new Map<number, Waiting>();
  const listeners = new Set<(event: BrowserEvent) => void>();
  let begun: Buffer[] = [];
  let over = "";

  fromBrowser.on("data", (data: Buffer) => {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      begun.push(data.subarray(start, end));
      const message = Buffer.concat(begun).toString("utf8");
      begun = [];
      start = end + 1;
      arrive(JSON.parse(message) as Arrived);
    }
    if (start < data.length) begun.push(data.subarray(start));
  });
  // The browser may die between two writes; its end is told by its process.
  toBrowser.on("error", () => {});

  function arrive(message: Arrived): void {
    if (message.id === undefined) {
      const event: BrowserEvent = { method: message.method ?? "", params: message.params ?? {} };
      if (message.sessionId) event.session = message.sessionId;
      for (const listener of [...listeners]) listener(event);
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) asked?.reject(new Error(`${asked.method}: ${message.error.message}`));
    else asked?.resolve(message.result);
  }

  function fail(which: (asked: Waiting) => boolean, why: string): void {
    for (const [id, asked] of waiting) {
      if (!which(asked)) continue;
      waiting.delete(id);
      asked.reject(new Error(why));
    }
  }

  return {
    send: <Answer>(method: string, params: object = {}, session?: string) =>
      new Promise<Answer>((resolve, reject) => {
        if (over) return reject(new Error(over));
        const id = ++lastId;
        waiting.set(id, {
          resolve: resolve as (answer: unknown) => void,
          reject,
          method,
          ...(session ? { session } : {}),
        });
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
      }),
    listen(run) {
      listeners.add(run);
      return () => listeners.delete(run);
    },
    giveUp: (session, why) => fail((asked) => asked.session === session, why),
    end(why) {
      over = why;
      fail(() => true, why);
    },
  };
}
