// Stands in for the shell's program: `played-program.ts SYSTEM MAIN ARGUMENT…` runs an application's main module as that
// system's shell would, and ends with 0 when tray and small windows came up as they should.
import assert from "node:assert/strict";
import { basename, dirname, sep } from "node:path";
import { pathToFileURL } from "node:url";
import { until } from "../../src/base/testing/until.ts";
import { playShell } from "../../src/desktop/packaged/testing/played-shell.ts";

const [system = "", main = "", ...given] = process.argv.slice(2);
const isPackaged = main.includes(`app.asar${sep}`);
const versions = { ...process.versions, electron: "1" };
Object.defineProperties(process, {
  platform: { value: system },
  versions: { value: versions },
  ...(!isPackaged && { defaultApp: { value: true } }),
});
process.argv = [process.argv[0]!, ...(isPackaged ? [] : [main]), ...given];

const played = playShell({
  isReady: false,
  isPackaged,
  application: dirname(main),
  system: process.env.HOME!,
});
// What "electron" leads to from the folder of the main module.
Object.assign(globalThis, { playedShell: played.shell });

const MAIN_MS = 30_000;
const late = setTimeout(() => {
  console.error(
    "The main module waits for the shell, which is ready only once that module has come to its end.",
  );
  process.exit(1);
}, MAIN_MS);
await import(pathToFileURL(main).href);
clearTimeout(late);
// The application would only note down what nobody catches.
await comesUp().catch((error: unknown) => {
  console.error(error);
  process.exit(1);
});
played.app.emit("before-quit", { preventDefault() {} });
process.exit(await played.exited);

async function comesUp(): Promise<void> {
  assert.deepEqual([played.windows.length, played.trays.length], [0, 0]);
  played.getReady();
  const floating = () => played.windows.filter(({ options }) => options.focusable === false);
  const pages = () => floating().map(({ webContents }) => basename(webContents.getURL()));
  await until(
    () => played.trays.length > 0 && pages().filter(Boolean).length > 1,
    "the tray and its windows",
  );
  assert.deepEqual(pages().sort(), ["notice.html", "recorder.html"]);
  for (const { options } of floating())
    assert.deepEqual(
      [options.acceptFirstMouse, options.type],
      [true, system === "darwin" ? "panel" : undefined],
      "a window that is never active hears clicks, and stands over full-screen programs",
    );
}
