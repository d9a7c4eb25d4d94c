import type { Readable, Writable } from "node:stream";

type TargetInfo = { targetId: string; type: string; openerId?: string };
export type ScriptError = { text: string; exception?: { description?: string } };

/** What the browser answers to those commands whose answer we read. */
type Answers = {
  "Browser.getVersion": { userAgent: string };
  "Browser.getWindowForTarget": { windowId: number };
  "Page.captureScreenshot": { data: string };
  "Page.navigate": { errorText?: string };
  "Page.printToPDF": { data: string };
  "Runtime.evaluate": { result: { value?: unknown }; exceptionDetails?: ScriptError };
  "Target.attachToTarget": { sessionId: string };
  "Target.createBrowserContext": { browserContextId: string };
  "Target.createTarget": { targetId: string };
  "Target.getTargets": { targetInfos: TargetInfo[] };
};
type AnswerTo<Method extends string> = Method extends keyof Answers ? Answers[Method] : unknown;

/** What the browser tells by itself, as far as we listen. */
type Told = {
  "Fetch.requestPaused": { requestId: string; request: { url: string } };
  "Page.frameNavigated": { frame: { parentId?: string; url: string } };
  "Page.loadEventFired": object;
  "Runtime.bindingCalled": { payload: string };
  "Runtime.exceptionThrown": { exceptionDetails: ScriptError };
  "Target.targetCrashed": { targetId: string; status: string; errorCode: number };
  "Target.targetCreated": { targetInfo: TargetInfo };
  "Target.targetDestroyed": { targetId: string };
};
/** `sessionId` names the page that the event is about. */
export type BrowserEvent = {
  [Method in keyof Told]: { method: Method; params: Told[Method]; sessionId?: string };
}[keyof Told];

export type Protocol = {
  /** Commands are carried out in the order in which they are sent. */
  send<Method extends string>(method: Method, params?: object, session?: string): Promise<AnswerTo<Method>>;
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
  session: string | undefined;
};
type Answered = { id: number; result?: unknown; error?: { message: string } };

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
      arrive(JSON.parse(message));
    }
    if (start < data.length) begun.push(data.subarray(start));
  });
  // The browser may die between two writes; its end is told by its process.
  toBrowser.on("error", () => {});

  function arrive(message: BrowserEvent | Answered): void {
    if (!("id" in message)) {
      for (const listener of [...listeners]) listener(message);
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
    send: (method, params = {}, session) =>
      new Promise((resolve, reject) => {
        if (over) return reject(new Error(over));
        const id = ++lastId;
        waiting.set(id, { resolve, reject, method, session });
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
