import { join } from "node:path";
import type { Desktop } from "../../src/desktop/index.ts";
import type { startApplication } from "../../src/startup/index.ts";
import { startServer } from "../server/start-server.ts";

type Application = NonNullable<ReturnType<typeof startApplication>>;

/**
 * The maker's server on this machine, for one run of the application: start that with these variables and this
 * desktop, then have it sign in. The server's data lies in the folder, so that the next run finds its account again.
 */
export async function makersServer(folder: string, desktop: Desktop, port = 0) {
  const server = await startServer({ folder: join(folder, "makers-server"), port });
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
