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

/** Asks the companion. Each answer comes, at the latest as "timeout". */
export function helperIO({ child, onceLine, clock, timeoutMs = 4000 }: RequestDeps) {
  const ask = (command: string, type: string) =>
    new Promise<Line>((answer) => {
      const none = { t: type, ok: false, why: "timeout" };
      // It has ended while the model was at work.
      if (!child.stdin?.writable) return answer(none);
      const timer = clock.setTimeout(() => {
        takeBack();
        // Its answer may still come, and would then pass for that of the next request: one field's text would be
        // written into another. With the companion it goes, and a new one begins anew.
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
