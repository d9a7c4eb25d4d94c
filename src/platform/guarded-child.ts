import { type ChildProcess, spawn } from "node:child_process";
import { tmpdir } from "node:os";

/**
 * Runs a program, the speech server, beside the application and ends it with whichever goes first. The program is awaited,
 * so its exit and its code are known at once; a second shell looks every 2 s whether the application and this shell still
 * live, and ends the program when they don't. It is ended by force: a program that hangs would not listen.
 */
const WATCHER = `
app=$1
shift
trap 'kill -9 $!; exit 0' TERM INT HUP
"$@" &
program=$!
trap 'kill -9 "$program"; kill $look; exit 0' TERM INT HUP
(
  while kill -0 "$app" && kill -0 "$$"; do sleep 2; done
  kill -9 "$program"
) &
look=$!
wait "$program"
code=$?
kill "$look"
exit "$code"
`;

/** A child that can't outlive the application, not even when that crashes. Killing the child ends its program. */
export function spawnWatched(
  appPid: number,
  command: string,
  args: readonly (string | number)[],
): ChildProcess {
  const words = [String(appPid), command, ...args.map(String)];
  return spawn("/bin/sh", ["-c", WATCHER, "watcher", ...words], { stdio: "ignore", cwd: tmpdir() });
}
