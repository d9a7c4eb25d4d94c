import { spawn } from "node:child_process";
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { readJson } from "../src/base/read-json.ts";
import type { MeetingRecord } from "../src/record/index.ts";

/** Starts the application in a process of its own; resolves when it is ready or has ended. */
export async function startProgram(t: { after(run: () => unknown): void }, home: string, ...args: string[]) {
  const file = fileURLToPath(new URL("program.ts", import.meta.url));
  const child = spawn(process.execPath, ["--import", "tsx", file, home, ...args], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  const ended = new Promise<number | null>((done) => child.on("exit", done));
  const kill = () => {
    child.kill("SIGKILL");
    return ended;
  };
  t.after(kill);
  const ready = new Promise((done) => createInterface({ input: child.stdout }).once("line", done));
  await Promise.race([ready, ended]);

  const meetings = join(home, ".quorvel/brain/meetings");
  return {
    press: (label: string) => void child.stdin.write(`${label}\n`),
    /** As the disk has it. */
    meeting(): MeetingRecord | undefined {
      const [id] = readdirSync(meetings);
      return id === undefined ? id : (readJson(join(meetings, id, "meeting.json")) as MeetingRecord);
    },
    ended,
    kill,
  };
}
