import { spawn } from "node:child_process";
import { createInterface } from "node:readline";

/** The maker's server in a process of its own, which isn't measured. `hear` gets a line for each request. */
export async function serverApart(folder: string, hear = (_line: string): void => {}) {
  const args = ["--import", "tsx", "dev/server/program.ts", "--folder", folder, "--port", "0"];
  const server = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
  const url = await new Promise<string>((found) =>
    createInterface({ input: server.stdout }).on("line", (line) => {
      hear(line);
      const address = line.match(/answers at (\S+)$/)?.[1];
      if (address) found(address);
    }),
  );
  return { url, stop: () => server.kill() };
}
