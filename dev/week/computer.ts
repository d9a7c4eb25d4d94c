import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import type { Clock } from "../../src/base/clock.ts";
import { onJsonLines } from "../../src/base/json-lines.ts";
import { type CallHelperCommand, readCallRules } from "../../src/calls/index.ts";
import type { CalendarEvent } from "../../src/record/index.ts";
import { tellOfComputer } from "../calls/companion-lines.ts";
import type { PlayedApp } from "../calls/computer.ts";
import { BROWSERS } from "./services.ts";

/** Something that an application does: a call, a film in a tab, a voice note. */
export type Use = {
  /** Whoever hears it hears this. */
  name: string;
  /** As the call rules name it; empty for people in the room. */
  app: string;
  microphone: boolean;
  speaker: boolean;
  title: string;
  isHeard: boolean;
};

const ALIVE_MS = 4000;
/** A line of the companion takes so long. */
const ANSWER_MS = 20;
/** People say a word so often. */
export const WORD_MS = 10_000;
const SECOND = 1000;

/** A computer in memory, whose companion reports on the clock that it is given. */
export function playComputer(clock: Clock) {
  const uses = new Set<Use>();
  const lookedAt = new Map<string, string>();
  const known: string[] = [];
  const events: CalendarEvent[] = [];
  /** Every word that could be heard, as "name.number", with its moment. */
  const said = new Map<string, number>();
  let words: string[] = [];
  let saidAt = 0;
  let tell = () => {};
  let crash = () => {};

  clock.setInterval(() => {
    saidAt = clock.now();
    words = [...uses].filter(({ isHeard }) => isHeard).map(({ name }) => `${name}.${said.size}`);
    for (const word of words) said.set(word, saidAt);
  }, WORD_MS);

  function appsNow(): PlayedApp[] {
    return known.map((id, index) => {
      const mine = [...uses].filter(({ app }) => app === id);
      return {
        pid: 100 + index,
        id,
        microphone: mine.some(({ microphone }) => microphone),
        speaker: mine.some(({ speaker }) => speaker),
        titles: BROWSERS.includes(id)
          ? [lookedAt.get(id) ?? "New Tab"]
          : [...mine.map(({ title }) => title), lookedAt.get(id) ?? "Home"].filter(Boolean),
      };
    });
  }

  function spawn(rulesFile: string): ChildProcess {
    const [stdin, stdout] = [new PassThrough(), new PassThrough()];
    const rules = readCallRules(rulesFile, "", () => {});
    const write = (line: string) => void (child.killed || stdout.write(`${line}\n`));
    function say(line: object): void {
      // As it is now.
      const text = JSON.stringify(line);
      clock.setTimeout(() => write(text), ANSWER_MS);
    }
    const companion = tellOfComputer(rules, () => ({ apps: appsNow(), events }), say);
    const alive = clock.setInterval(() => say({ t: "alive" }), ALIVE_MS);
    tell = companion.tell;
    onJsonLines(stdin, (command) => companion.answer(command as CallHelperCommand));
    const child = Object.assign(new EventEmitter(), {
      stdin,
      stdout,
      killed: false,
      kill() {
        clock.clearInterval(alive);
        child.killed = true;
        return true;
      },
    });
    crash = () => child.kill() && child.emit("exit", 1);
    companion.hello();
    return child as unknown as ChildProcess;
  }

  return {
    spawn,
    events,
    said,
    /** The companion ends by itself. */
    crash: () => crash(),
    /** What is said in this second. */
    heard: () => (clock.now() - saidAt < SECOND ? words : []),
    /** Somebody is heard through it: whoever is only in the room isn't. */
    speaks: () => [...uses].some(({ app, speaker, isHeard }) => app && speaker && isHeard),
    isInUse: (app: string) => [...uses].some((use) => use.app === app),
    holdsMicrophone: (by: unknown) => [...uses].some(({ app, microphone }) => app === by && microphone),
    look: (app: string, title: string) => void lookedAt.set(app, title),
    begin(use: Use): Use {
      uses.add(use);
      if (use.app && !known.includes(use.app)) known.push(use.app);
      tell();
      return use;
    },
    change(use: Use, now: Partial<Use>): void {
      Object.assign(use, now);
      tell();
    },
    end(use: Use): void {
      uses.delete(use);
      if (lookedAt.get(use.app) === use.title) lookedAt.delete(use.app);
      tell();
    },
  };
}

export type Computer = ReturnType<typeof playComputer>;
