import type { ChildProcess } from "node:child_process";
import { EventEmitter } from "node:events";
import { createInterface } from "node:readline";
import { PassThrough } from "node:stream";
import type { Field } from "../../../dev/companion/fields.ts";
import { createScripted } from "../../../dev/companion/scripted.ts";
import type { Clock } from "../../base/clock.ts";

/** A companion without a process of its own, whose time a test can move. */
export function inProcessCompanion(clock: Clock, focused: () => Field | null) {
  const [stdin, stdout] = [new PassThrough(), new PassThrough()];
  let isAlive = true;
  const die = () => {
    if (!isAlive) return;
    isAlive = false;
    stdin.destroy();
    child.emit("exit", null, "SIGKILL");
  };
  const child = Object.assign(new EventEmitter(), {
    stdin,
    stdout,
    pid: 1,
    killed: false,
    kill(): boolean {
      child.killed = true;
      die();
      return true;
    },
  });
  const scripted = createScripted({
    focused,
    say: (line) => isAlive && stdout.write(`${JSON.stringify(line)}\n`),
    die,
    later: (run, ms) => void clock.setTimeout(() => isAlive && run(), ms),
    seconds: () => clock.now() / 1000,
  });
  createInterface(stdin).on("line", scripted.command);
  return { child: child as unknown as ChildProcess, ...scripted, die };
}
