import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../../src/base/attempt.ts";
import type { Desktop } from "../../src/desktop/index.ts";
import type { startApplication } from "../../src/startup/index.ts";
import { startServer } from "../server/start-server.ts";

type Application = NonNullable<ReturnType<typeof startApplication>>;

/**
 * The maker's server on this machine, for one run of the application: start that with these variables and this
 * desktop, then have it sign in. The server's data lies in the folder, so that the next run finds its account again;
 * and it comes back under its old address, because a session belongs to one.
 */
export async function makersServer(folder: string, desktop: Desktop, port = 0) {
  const address = join(folder, "makers-server.port");
  const last = port || Number(attempt(() => readFileSync(address, "utf8"))) || 0;
  const start = (wanted: number) => startServer({ folder: join(folder, "makers-server"), port: wanted });
  const server = await start(last).catch((error: unknown) => {
    if (port) throw error;
    // Another program has taken it meanwhile.
    return start(0);
  });
  writeFileSync(address, new URL(server.url).port);
  return {
    ...server,
    variables: variablesOf(server),
    desktop: signingIn(desktop, server),
    signIn: ({ account }: Application) => account.signIn("apple"),
  };
}

export const variablesOf = ({ url }: { url: string }) => ({ QUORVEL_SERVER: "1", QUORVEL_SERVER_URL: url });

/** The server's sign-in has no page to look at, so nobody needs a browser for it. */
export function signingIn(desktop: Desktop, { url }: { url: string }): Desktop {
  const { openAddress } = desktop.files;
  return {
    ...desktop,
    files: {
      ...desktop.files,
      openAddress: async (address) =>
        address.startsWith(url) ? void (await fetch(address)) : openAddress(address),
    },
  };
}
