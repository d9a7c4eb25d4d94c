import { spawn } from "node:child_process";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import type { Asked, Told } from "./program.ts";

export type Notice = { at: number; title: string; body: string };

/** Starts the application with its browser and speech server; they sleep and die together, as on a real computer. */
export async function startApplication(
  home: string,
  server: string,
  env: NodeJS.ProcessEnv,
  seen: (notice: Notice) => void,
) {
  const program = fileURLToPath(new URL("program.ts", import.meta.url));
  const child = spawn(process.execPath, ["--import", "tsx", program, home, server], {
    stdio: ["pipe", "pipe", "inherit"],
    detached: true,
    env: { ...process.env, ...env },
  });
  child.stdin.on("error", () => {});
  const group = -child.pid!;
  const ended = new Promise<void>((done) => child.on("exit", () => done()));
  const waiting: ((answer: unknown) => void)[] = [];
  let isReady = () => {};
  const ready = new Promise<void>((done) => {
    isReady = done;
  });
  createInterface({ input: child.stdout }).on("line", (line) => {
    const told = JSON.parse(line) as Told;
    if (told.told === "ready") isReady();
    else if (told.told === "answer") waiting.shift()?.(told.answer);
    else if (told.told === "notice") seen({ at: Date.now(), title: told.title, body: told.body });
    else if (told.told === "pill") seen({ at: Date.now(), title: told.text, body: "" });
  });
  await Promise.race([
    ready,
    ended.then(() => Promise.reject(new Error("The application ended before it was ready."))),
  ]);

  const ask = <Answer>(asked: Asked): Promise<Answer> =>
    new Promise((resolve, reject) => {
      waiting.push((answer) => {
        const { failed } = (answer ?? {}) as { failed?: string };
        if (failed) reject(new Error(`${asked.ask}: ${failed}`));
        else resolve(answer as Answer);
      });
      void ended.then(() => reject(new Error(`${asked.ask}: the application has ended`)));
      child.stdin.write(`${JSON.stringify(asked)}\n`);
    });
  return {
    ask,
    sleep: () => process.kill(group, "SIGSTOP"),
    wake: () => process.kill(group, "SIGCONT"),
    async kill(): Promise<void> {
      process.kill(group, "SIGKILL");
      await ended;
    },
    async quit(): Promise<void> {
      void ask({ ask: "quit" }).catch(() => {});
      await ended;
    },
  };
}
