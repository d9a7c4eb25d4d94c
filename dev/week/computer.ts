import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { PassThrough } from "node:stream";
import type { Clock } from "../../src/base/clock.ts";
import { onJsonLines } from "../../src/base/json-lines.ts";
import { type CallHelperCommand, readCallRules } from "../../src/calls/index.ts";
import type { CalendarEvent } from "../../src/record/index.ts";
import { tellOfComputer } from "../calls/companion-lines.ts";
import type { PlayedApp } from "../calls/computer.ts";

/** Something that an application does: a call, a film in a tab, a voice note. */
export type Use = {
  name: string;
  /** As the call rules name it. */
  app: string;
  microphone: boolean;
  speaker: boolean;
  title: string;
  /** Somebody or something can be heard. */
  isHeard: boolean;
};

const ALIVE_MS = 4000;
const JOIN_MS = 2000;
/** A browser's window has the title of the tab that is looked at. */
const BROWSERS = ["com.google.Chrome", "com.apple.Safari"];

/** A computer in memory, whose companion reports on the clock that it is given. */
export function playComputer(clock: Clock) {
  const uses = new Set<Use>();
  const lookedAt = new Map<string, string>();
  const known: string[] = [];
  const events: CalendarEvent[] = [];
  let tell = () => {};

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
          : [...mine.map(({ title }) => title), "Home"].filter(Boolean),
      };
    });
  }

  function spawn(rulesFile: string): ChildProcess {
    const [stdin, stdout] = [new PassThrough(), new PassThrough()];
    const say = (line: object) => void stdout.write(`${JSON.stringify(line)}\n`);
    const rules = readCallRules(rulesFile, "", () => {});
    const companion = tellOfComputer(rules, () => ({ apps: appsNow(), events }), say);
    const alive = clock.setInterval(() => say({ t: "alive" }), ALIVE_MS);
    tell = companion.tell;
    onJsonLines(stdin, (command) => companion.answer(command as CallHelperCommand));
    companion.hello();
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
    return child as unknown as ChildProcess;
  }

  function look(app: string, title: string): void {
    lookedAt.set(app, title);
  }

  return {
    spawn,
    events,
    look,
    /** Who can be heard now. */
    heard: () => [...uses].filter(({ isHeard }) => isHeard).map(({ name }) => name),
    begin(use: Omit<Use, "isHeard">): Use {
      const begun = { ...use, isHeard: false };
      // People join before they speak.
      clock.setTimeout(() => {
        begun.isHeard = true;
      }, JOIN_MS);
      uses.add(begun);
      if (!known.includes(use.app)) known.push(use.app);
      look(use.app, use.title);
      tell();
      return begun;
    },
    change(use: Use, now: Partial<Use>): void {
      Object.assign(use, now);
      tell();
    },
    end(use: Use): void {
      uses.delete(use);
      if (lookedAt.get(use.app) === use.title) look(use.app, "New Tab");
      tell();
    },
  };
}

export type Computer = ReturnType<typeof playComputer>;
