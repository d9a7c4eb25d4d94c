import { spawn } from "node:child_process";
import { type Clock, systemClock } from "../base/clock.ts";

/** Asks a language model through its program on this computer: answers the model's text or fails. */
export type Summarizer = (system: string, prompt: string, ms?: number) => Promise<string>;

export type PiDeps = {
  /** The program of the owner's language model, with the arguments that come first. */
  program: readonly [command: string, ...args: string[]];
  /** Read afresh for each call. `cloud`: the owner keeps a key for the larger model. */
  environment(): { env: NodeJS.ProcessEnv; cloud: boolean };
  clock?: Clock;
};

/**
 * The longest prompt that goes as an argument, in bytes: a single argument may have 128 KiB on Linux, and a whole
 * command line 32,767 characters on Windows. A longer prompt goes through the standard input.
 */
const LONGEST_ARGUMENT = { win32: 24_000, others: 120_000 };

/** Runs the model's program once for each call. */
export function createPi({ program, environment, clock = systemClock }: PiDeps): Summarizer {
  return (system, prompt, ms = 300_000) =>
    new Promise((answer, fail) => {
      const { env, cloud } = environment();
      const [command, ...first] = program;
      const longest = LONGEST_ARGUMENT[process.platform === "win32" ? "win32" : "others"];
      const asArgument = Buffer.byteLength(prompt) <= longest;
      const args = ["-p", "--no-tools", "--no-session", "--mode", "text"];
      if (cloud) args.push("--model", "deepseek/deepseek-flash");
      args.push("--system-prompt", system);
      if (asArgument) args.push(prompt);

      const child = spawn(command, [...first, ...args], {
        env,
        stdio: [asArgument ? "ignore" : "pipe", "pipe", "pipe"],
        windowsHide: true,
      });
      const timer = clock.setTimeout(() => {
        child.kill("SIGKILL");
        fail(new Error("summary timed out"));
      }, ms);
      // A program that ends early closes its input; its exit says why.
      child.stdin?.on("error", () => {}).end(prompt);
      const output = collect(child.stdout!);
      const complaints = collect(child.stderr!);
      child.on("error", (error) => {
        clock.clearTimeout(timer);
        fail(error);
      });
      child.on("close", (code) => {
        clock.clearTimeout(timer);
        const text = output();
        if (code === 0 && text.trim()) answer(text);
        else fail(new Error(complaints().trim().slice(-300) || `pi exited ${code}`));
      });
    });
}

function collect(stream: NodeJS.ReadableStream): () => string {
  const chunks: Buffer[] = [];
  stream.on("data", (chunk: Buffer) => chunks.push(chunk));
  return () => Buffer.concat(chunks).toString("utf8");
}
