import type { ChildProcess } from "node:child_process";
import type { Clock } from "../base/clock.ts";
import type { Line } from "./companion-lines.ts";

/** Registers a function for the next line of a type; answers how to take that back. */
export type OnceLine = (type: string, take: (line: Line) => void) => () => void;

type RequestDeps = {
  child: Pick<ChildProcess, "stdin" | "kill">;
  onceLine: OnceLine;
  clock: Clock;
  timeoutMs?: number;
};

export type CompanionRequests = ReturnType<typeof helperIO>;

/** Asks the keyboard companion to read or write the focused field. An answer that takes too long is "timeout". */
export function helperIO({ child, onceLine, clock, timeoutMs = 4000 }: RequestDeps) {
  const ask = (command: string, type: string) =>
    new Promise<Line>((answer) => {
      const none = { t: type, ok: false, why: "timeout" };
      // The companion has ended while the model was at work.
      if (!child.stdin?.writable) return answer(none);
      const timer = clock.setTimeout(() => {
        takeBack();
        // A late answer would pass for that of the next request, and one field's text would be written into
        // another. So the companion is ended, and a new one takes its place.
        child.kill("SIGKILL");
        answer(none);
      }, timeoutMs);
      const takeBack = onceLine(type, (line) => {
        clock.clearTimeout(timer);
        answer(line);
      });
      child.stdin.write(`${command}\n`);
    });
  return {
    read: () => ask("read", "text"),
    write: (text: string) => ask(`write ${Buffer.from(text).toString("base64")}`, "wrote"),
  };
}
