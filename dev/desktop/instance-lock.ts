import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { mkdirSync, realpathSync, rmSync } from "node:fs";
import { createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

type SecondLaunch = (args: string[], folder: string) => void;

/** Ends with 0 once the running instance has taken the arguments. */
const HAND_OVER = `
  const [address, launch] = JSON.parse(require("node:fs").readFileSync(0, "utf8"));
  const socket = require("node:net").connect(address, () => socket.end(JSON.stringify(launch)));
  socket.on("error", () => process.exit(1));
  socket.on("close", () => process.exit(0));`;

/**
 * Allows one instance for each settings folder, as the packaged application's shell does by itself: the one that holds the
 * folder's address. The system frees the address when its holder dies. Null: another instance runs, and has been given
 * these arguments.
 */
export function lockInstance(
  folder: string,
  args: string[],
  secondLaunch: SecondLaunch,
): { release(): void } | null {
  mkdirSync(folder, { recursive: true });
  const address = addressOf(realpathSync(folder));
  let server = listen(address, secondLaunch);
  if (!server) {
    const handedOver = spawnSync(process.execPath, ["-e", HAND_OVER], {
      input: JSON.stringify([address, [process.cwd(), ...args]]),
      timeout: 20_000,
    });
    if (handedOver.status === 0) return null;
    // A killed instance leaves a socket file behind where addresses are files.
    if (!address.startsWith("\0")) rmSync(address, { force: true });
    server = listen(address, secondLaunch);
    if (!server) return null;
  }
  const held = server;
  return { release: () => void held.close() };
}

/** Null when the address is taken: `listening` is settled by the time `listen` returns. */
function listen(address: string, secondLaunch: SecondLaunch): Server | null {
  const server = createServer((socket) => {
    let text = "";
    socket.setEncoding("utf8");
    socket.on("data", (part) => (text += part));
    socket.on("error", () => {});
    socket.on("end", () => {
      const [folder, ...words] = JSON.parse(text).map(String);
      secondLaunch(words, folder);
    });
  });
  server.on("error", () => {});
  server.listen(address);
  if (!server.listening) return null;
  return server.unref();
}

function addressOf(folder: string): string {
  const name = `quorvane-${createHash("sha256").update(folder).digest("hex").slice(0, 24)}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  // On Linux such an address is no file and can't be left behind.
  return process.platform === "linux" ? `\0${name}` : join(tmpdir(), name);
}
