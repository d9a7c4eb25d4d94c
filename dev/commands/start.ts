// `npm start` opens the application; `npm start -- --hear FILE.wav` signs in, records the file as a meeting, prints its
// minutes and ends. Where something real is missing on this machine, a stand-in takes its place and is named;
// with `--stand-in` also where the real speech model could be downloaded.
import { join, resolve } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { settingsFolder } from "../../src/app/index.ts";
import { createChromiumDesktop } from "../../src/desktop/chromium/index.ts";
import { platform } from "../../src/platform/index.ts";
import { startApplication } from "../../src/startup/index.ts";
import { buildPages } from "../build/pages.ts";
import { computerIn, playCalls } from "../calls/computer.ts";
import { callCompanion } from "../calls/spawn.ts";
import { startChatService } from "../language-model/chat-service.ts";
import { codex, languageModel } from "../language-model/program.ts";
import { keyboardCompanion } from "../start/keyboard.ts";
import { makersServer } from "../start/makers-server.ts";
import { asHeard, recordFile, secondsOf } from "../start/record-file.ts";
import { settleSpeechEngine } from "../start/speech-engine.ts";

const root = fileURLToPath(new URL("../..", import.meta.url));
const sample = fileURLToPath(new URL("../samples/meeting.wav", import.meta.url));
const { values } = parseArgs({
  options: { hear: { type: "string" }, "stand-in": { type: "boolean" } },
  strict: false,
});
const hasDisplay = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;

let hear = typeof values.hear === "string" ? resolve(values.hear) : undefined;
if (!hear && !hasDisplay) {
  console.log(
    "There is no display here to open the application on, so it records the sample meeting instead.",
  );
  hear = sample;
}

console.log(await settleSpeechEngine({ env: process.env, mayFetch: !hear && !values["stand-in"] }));
console.log("The maker's server: a small one stands in, which writes minutes by rules.");

// Its own: the tests may be reading theirs.
const pages = resolve(root, "dist/start");
await buildPages(root, pages);
let heard: string | undefined;
try {
  heard = hear && asHeard(hear, resolve(pages, "heard.wav"));
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
const desktop = createChromiumDesktop({ appFolder: root, pages, ...(heard ? { hear: heard } : {}) });

// Before anything of its own opens: a browser and a server that the running application has open already.
desktop.app.setSettingsFolder(settingsFolder({ ...desktop.app.facts(), env: process.env, release: false }));
if (!desktop.app.lockSingleInstance()) {
  console.log("Kavo runs already: it has been asked to show itself.");
  process.exit(hear ? 1 : 0);
}
const ready = new Promise<void>((done) => desktop.app.on("ready", done));
const server = await makersServer(platform.dataDir(), desktop);
Object.assign(process.env, server.variables);
// Whoever tries the application here keeps vaults of their own.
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
  platform: hear ? platform : { ...platform, ...companions },
});
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => desktop.app.quit());

if (!application) throw new Error("The application did not start.");
await ready;
if (!hear || !heard) {
  console.log("Kavo is open: its icon and menu stand on the page named Desktop.");
  console.log("The keyboard companion: a small window with two text fields hears the right Shift key.");
} else {
  await server.signIn(application);
  console.log(`Recording ${hear}, ${Math.round(secondsOf(heard))} seconds …`);
  try {
    const { file, text } = await recordFile(desktop, application, secondsOf(heard));
    console.log(`\n${text}\n${file}`);
    desktop.app.quit();
  } catch (error) {
    console.error(`No minutes came: ${error instanceof Error ? error.message : error}`);
    process.exitCode = 1;
    desktop.app.exit(1);
  }
}
