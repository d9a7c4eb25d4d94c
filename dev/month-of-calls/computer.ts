import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import type { Clock } from "../../src/base/clock.ts";
import { onJsonLines } from "../../src/base/json-lines.ts";
import { type CallHelperCommand, readCallRules } from "../../src/calls/index.ts";
import type { CalendarEvent } from "../../src/record/index.ts";
import { tellOfComputer } from "../calls/companion-lines.ts";
import type { PlayedApp } from "../calls/computer.ts";

/** What an application does: a call, a film, a last screen. */
export type Use = { app: string; title: string; microphone: boolean; speaker: boolean };

export const SAFARI = "com.apple.Safari";
export const CHROME = "com.google.Chrome";
/** One window, which shows one page. */
export const isBrowser = (app: string) => app === SAFARI || app === CHROME;

const ALIVE_MS = 4000;
/** How long a line of the companion takes. */
const ANSWER_MS = 20;

/** A computer in memory, whose companion reports on the clock that it is given. */
export function playComputer(clock: Clock) {
  const uses = new Set<Use>();
  /** The page of each browser, and each application's own window. */
  const shown = new Map<string, string>();
  const running = new Map<string, number>();
  const events: CalendarEvent[] = [];
  let started = 0;
  let tell = () => {};

  const appsNow = (): PlayedApp[] =>
    [...running].map(([id, pid]) => {
      const mine = [...uses].filter(({ app }) => app === id);
      return {
        pid,
        id,
        microphone: mine.some(({ microphone }) => microphone),
        speaker: mine.some(({ speaker }) => speaker),
        titles: [...(isBrowser(id) ? [] : mine.map(({ title }) => title)), shown.get(id) ?? "Home"].filter(
          Boolean,
        ),
      };
    });

  function spawn(rulesFile: string): ChildProcess {
    const [stdin, stdout] = [new PassThrough(), new PassThrough()];
    const child = Object.assign(new EventEmitter(), { stdin, stdout, killed: false, kill: () => true });
    // Later changes must not alter the line on its way.
    const say = (line: object) => {
      const text = JSON.stringify(line);
      clock.setTimeout(() => stdout.write(`${text}\n`), ANSWER_MS);
    };
    const rules = readCallRules(rulesFile, "", () => {});
    const companion = tellOfComputer(rules, () => ({ apps: appsNow(), events }), say);
    clock.setInterval(() => say({ t: "alive" }), ALIVE_MS);
    onJsonLines(stdin, (command) => companion.answer(command as CallHelperCommand));
    tell = companion.tell;
    companion.hello();
    return child as unknown as ChildProcess;
  }

  return {
    spawn,
    events,
    pageOf: (app: string) => shown.get(app),
    look: (app: string, title: string) => void shown.set(app, title),
    begin(use: Use): void {
      uses.add(use);
      if (!running.has(use.app)) running.set(use.app, ++started);
      tell();
    },
    change(use: Use, now: Partial<Use>): void {
      Object.assign(use, now);
      tell();
    },
    end(use: Use): void {
      uses.delete(use);
      tell();
    },
    quit(app: string): void {
      running.delete(app);
      tell();
    },
  };
}

export type Computer = ReturnType<typeof playComputer>;
