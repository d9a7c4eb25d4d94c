import { spawn } from "node:child_process";

/** Has a command live one of its lives in a process of its own, which answers with a line of JSON. */
export function liveApart<Lived>(command: string, seed: number): Promise<Lived> {
  const args = [...process.execArgv, command, String(seed), "part"];
  const child = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  let said = "";
  child.stdout.on("data", (text) => {
    said += text;
  });
  return new Promise((done, fail) =>
    child.on("close", (code) =>
      code === 0 ? done(JSON.parse(said)) : fail(new Error(`Life ${seed} broke off.`)),
    ),
  );
}

/** The answer of such a process, which ends with it. */
export async function answer(lived: unknown): Promise<never> {
  process.stdout.write(JSON.stringify(lived), () => process.exit(0));
  return new Promise(() => {});
}
