import type { BridgePort } from "../../bridge.ts";
import { pack, unpack } from "../packed.ts";
import { aacEncoderClass } from "./aac-encoder.ts";
import { answerCaptures } from "./captures.ts";

/** What the host hands to the script that begins every page; only the bridge script sees it too. */
export type HostSetup = {
  /** The function that carries a text to the main process. */
  sender: string;
  /** Under this name the page takes what the main process sends. */
  receiver: string;
  arguments: string[];
  /** A file plays as the microphone, so the computer itself has nothing to say. */
  silentComputer: boolean;
  port?: BridgePort;
};

/** Asks the host something and awaits its answer. */
export type AskHost = (what: string, ...args: unknown[]) => Promise<unknown>;

declare const hostSetup: HostSetup;

const page = globalThis as unknown as Record<string, unknown>;
const send = page[hostSetup.sender] as (text: string) => void;
delete page[hostSetup.sender];

const handlers = new Map<string, ((...args: unknown[]) => void)[]>();
const asked = new Map<number, { resolve(answer: unknown): void; reject(error: Error): void }>();
let lastAsked = 0;

Object.defineProperty(page, hostSetup.receiver, {
  value(text: string) {
    const [kind, about, ...rest] = unpack(text) as [string, unknown, ...unknown[]];
    if (kind === "message") for (const run of handlers.get(about as string) ?? []) run(...rest);
    else {
      const waiting = asked.get(about as number);
      asked.delete(about as number);
      if (kind === "answer") waiting?.resolve(rest[0]);
      else waiting?.reject(new Error(String(rest[0])));
    }
  },
});

const ask: AskHost = (what, ...args) =>
  new Promise((resolve, reject) => {
    const id = ++lastAsked;
    asked.set(id, { resolve, reject });
    send(pack(["ask", id, what, ...args]));
  });

hostSetup.port = {
  arguments: hostSetup.arguments,
  send: (channel, ...args) => send(pack(["message", channel, ...args])),
  on: (channel, run) => handlers.set(channel, [...(handlers.get(channel) ?? []), run]),
  expose: (name, api) => Object.defineProperty(page, name, { value: Object.freeze({ ...api }) }),
};

for (const event of ["focus", "blur"]) addEventListener(event, () => send(pack([event])));
answerCaptures(ask, hostSetup.silentComputer);
// The browser can't write AAC; the pages record whole meetings in it.
page.AudioEncoder = aacEncoderClass(ask);
