import { type ExecFileException, execFile, spawn } from "node:child_process";

/** How an update runs the system's own tools, which check and install it. */
export type Programs = {
  /** Runs a program to its end and fails for no exit code: -1 stands for one that didn't start or took too long. */
  run(program: string, args: string[], options?: ProgramOptions & { timeout?: number }): Promise<Ran>;
  /** Starts a program that outlives the application. */
  spawnDetached(program: string, args: string[], options?: ProgramOptions): void;
};
type ProgramOptions = { env?: NodeJS.ProcessEnv };
type Ran = { code: number; stdout: string; stderr: string };

const OUTPUT_MAX = 4 * 1024 * 1024;

export const nodeRunner: Programs = {
  run: (program, args, { timeout = 120_000, env } = {}) =>
    new Promise((resolve) => {
      // A tool that hangs may not listen to a polite request either.
      const limits = { timeout, killSignal: "SIGKILL", maxBuffer: OUTPUT_MAX } as const;
      execFile(program, args, { ...limits, env, windowsHide: true }, (error, stdout, stderr) =>
        resolve({ code: codeOf(error), stdout, stderr }),
      );
    }),
  spawnDetached(program, args, { env } = {}) {
    const child = spawn(program, args, { env, detached: true, stdio: "ignore", windowsHide: true });
    child.on("error", () => {});
    child.unref();
  },
};

function codeOf(error: ExecFileException | null): number {
  if (!error) return 0;
  return typeof error.code === "number" ? error.code : -1;
}
