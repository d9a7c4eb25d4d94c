import { join } from "node:path";
import { settingsFolder } from "../../src/app/index.ts";
import type { Desktop } from "../../src/desktop/index.ts";
import { platform } from "../../src/platform/index.ts";
import { startApplication } from "../../src/startup/index.ts";
import { computerIn, playCalls } from "../calls/computer.ts";
import { callCompanion } from "../calls/spawn.ts";
import { startChatService } from "../language-model/chat-service.ts";
import { codex, languageModel } from "../language-model/program.ts";
import { keyboardCompanion } from "./keyboard.ts";
import { makersServer } from "./makers-server.ts";
import { serverSwitch } from "./server-switch.ts";

type OpenOptions = {
  pages: string;
  /** A keyboard and calls are played too; not where only a sound file is heard. */
  withCompanions: boolean;
  /** Absent: as the Developer menu's switch was left. */
  server?: "on" | "off";
};

/** `dev/run.mjs` takes this exit code for the wish to be started anew, in its own terminal and environment. */
export const ONCE_MORE = 75;

/**
 * Opens the application on a desktop, with stand-ins for what a machine of developers lacks. Null: it runs already, and
 * has been asked to show itself.
 */
export async function openWithStandIns(
  desktop: Desktop,
  { pages, withCompanions, server: wanted }: OpenOptions,
) {
  const { app } = desktop;
  // Before anything of its own opens: a browser and a server that the running application has open already.
  const settings = settingsFolder({ ...app.facts(), env: process.env, release: false });
  app.setSettingsFolder(settings);
  if (!app.lockSingleInstance()) return null;
  const ready = new Promise<void>((done) => app.on("ready", done));
  const server = await makersServer(platform.dataDir(), desktop);
  const { QUORVEL_SERVER, ...address } = server.variables;
  Object.assign(process.env, wanted === "on" ? { QUORVEL_SERVER, ...address } : address);
  console.log(
    wanted === "on" || serverSwitch(settings, wanted === "off")
      ? "The maker's server: a small one stands in, which writes minutes by rules."
      : "The maker's server is switched off: a small language model of this computer writes minutes and live cards by rules. The Developer menu switches the server on.",
  );
  // A developer's own vaults stay as they are.
  process.env.KELOAPP_VAULTS ||= join(platform.dataDir(), "vaults");
  const chat = await startChatService();
  const computer = computerIn(platform.dataDir());
  // Nobody is in a call when the computer starts.
  playCalls(computer).change((played) => {
    played.apps = [];
  });
  console.log("Calls: nobody is in one here; `npm run call` plays one.");
  const companions = { ...keyboardCompanion(platform.dataDir()), ...callCompanion(computer) };
  const application = startApplication({
    desktop: server.desktop,
    pages,
    languageModel: languageModel(),
    rewriteHosts: { codex: codex(), chatUrl: chat.url },
    platform: withCompanions ? { ...platform, ...companions } : platform,
  });
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => app.quit());
  if (!application) throw new Error("The application did not start.");
  await ready;
  return { application, signIn: () => server.signIn(application) };
}
