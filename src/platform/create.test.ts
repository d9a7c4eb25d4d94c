/*
 * Builds platforms for macOS, Windows and Linux on whatever machine runs the tests, by giving
 * `create` an invented process, file list and folders, and compares the paths and variables that
 * come back. The environment is a plain object that `init` changes in place, so a test passes it
 * in, calls `init`, then reads the same object. Lookups of engine files see just the paths a test
 * lists; the menu bar test works with real files in a temporary folder.
 */
import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { create } from "./create.ts";
import type { PlatformId } from "./platform.ts";
import type { AppProcess, PlatformSeams } from "./system-facts.ts";

/** A computer of another kind, with these variables and these files. */
function computer(
  env: NodeJS.ProcessEnv,
  { files = [], ...seams }: PlatformSeams & { files?: string[] } = {},
): PlatformSeams & { process: AppProcess } {
  // Whole strings are compared, so a listed path must be spelled exactly as the platform joins it,
  // backslashes included.
  const exists = (path: string) => files.includes(path);
  // `env` is handed over by reference: what `init` writes shows in the test's own object, and the
  // runner's environment stays untouched.
  const app = { ...process, versions: {}, env, pid: process.pid, arch: "arm64" } as unknown as AppProcess;
  // `seams` comes last so that a test can replace the default folders or declare a release.
  return { process: app, exists, homeFolder: "/system/home", appFolder: "/repo", ...seams };
}

test("each system keeps its files where its people look for them", () => {
  // The order of this list is the order of the expected paths below.
  const paths = (id: PlatformId, env: NodeJS.ProcessEnv) => {
    const p = create(id, computer(env));
    return [p.dataDir(), p.engineDir(), p.meetingsDirDefault(), p.chromeLocalState(), p.logDir("Quorvane")];
  };
  assert.deepEqual(paths("darwin", { HOME: "/Users/sara" }), [
    "/Users/sara/.quorvel",
    "/Users/sara/.quorvel/engine",
    "/Users/sara/Desktop/Meetings",
    "/Users/sara/Library/Application Support/Google/Chrome/Local State",
    "/Users/sara/Library/Logs/Quorvane",
  ]);
  // Without LOCALAPPDATA the local folder is worked out from the profile, as `AppData\Local`
  // beneath it.
  assert.deepEqual(paths("win32", { USERPROFILE: "C:\\Users\\sara" }), [
    "C:\\Users\\sara\\.quorvel",
    "C:\\Users\\sara\\AppData\\Local\\Quorvel\\engine",
    "C:\\Users\\sara\\Documents\\Meetings",
    "C:\\Users\\sara\\AppData\\Local\\Google\\Chrome\\User Data\\Local State",
    "C:\\Users\\sara\\AppData\\Local\\Quorvane\\Logs",
  ]);
  assert.equal(create("win32", computer({ LOCALAPPDATA: "D:\\L" })).engineDir(), "D:\\L\\Quorvel\\engine");
  // With no HOME set, the answer falls back to the `homeFolder` that `computer` supplies.
  assert.equal(create("linux", computer({})).dataDir(), "/system/home/.quorvel");
});

const MODEL = "ggml-large-v3-turbo.bin";
const VAD = "ggml-silero-v5.1.2.bin";

test("a release obeys no switch and runs only its own engine", () => {
  // MY_QUORVEL_NOTE carries the same word in the middle of its name and must survive, so the
  // clearing can't be a plain search for that word.
  const env: NodeJS.ProcessEnv = {
    HOME: "/Users/sara",
    PATH: "/opt/homebrew/bin",
    QUORVEL_WHISPER_MODEL: "/tmp/evil.bin",
    QUORVEL_SERVER_URL: "http://evil",
    KELOAPP_NOHELPER: "1",
    MY_QUORVEL_NOTE: "stays",
  };
  // Both programs exist and PATH leads to them, so a release that searched at all would find them
  // and fail the checks below.
  const files = ["/opt/homebrew/bin/whisper-server", "/opt/homebrew/bin/ffmpeg"];
  const appFolder = "/Applications/Kavo.app/Contents/Resources/app.asar";
  const mac = create("darwin", computer(env, { packaged: () => true, appFolder, files }));
  mac.init();
  // Comparing the whole object proves that the switches are deleted, not blanked. The engine
  // variables are back because `settleEnvironment` clears first and then writes the release's own
  // paths.
  assert.deepEqual(env, {
    HOME: "/Users/sara",
    PATH: "/opt/homebrew/bin",
    MY_QUORVEL_NOTE: "stays",
    OMP_WAIT_POLICY: "passive",
    QUORVEL_WHISPER_SERVER: `${appFolder}.unpacked/engine/whisper-server`,
    QUORVEL_WHISPER_MODEL: `/Users/sara/.quorvel/engine/${MODEL}`,
    QUORVEL_WHISPER_VAD: `/Users/sara/.quorvel/engine/${VAD}`,
  });
  assert.equal(mac.ffmpeg(), `${appFolder}/engine/ffmpeg-not-shipped`);

  // Windows ignores case in variable names but this plain object doesn't, so the lower-case
  // spelling has to be caught by the clearing itself.
  const onWindows: NodeJS.ProcessEnv = { quorvel_server_url: "http://evil", Path: "C:\\" };
  create("win32", computer(onWindows, { release: true })).init();
  assert.deepEqual(Object.keys(onWindows).sort(), [
    "HOME",
    "OMP_WAIT_POLICY",
    "Path",
    "QUORVEL_WHISPER_MODEL",
    "QUORVEL_WHISPER_SERVER",
    "QUORVEL_WHISPER_VAD",
  ]);
});

test("the owner's setup takes the environment first, then what is installed, then the download location", () => {
  const env: NodeJS.ProcessEnv = {
    HOME: "/Users/sara",
    QUORVEL_WHISPER_SERVER: "/my/server",
    QUORVEL_WHISPER_VAD: "",
  };
  const owners = `/Users/sara/.tarvenkit/models/${MODEL}`;
  const mac = create("darwin", computer(env, { files: [owners] }));
  const paths = { bin: "/my/server", model: owners, vad: `/Users/sara/.quorvel/engine/${VAD}` };
  // Each field comes from a different source: `bin` from its variable, though `/my/server` is not
  // among the listed files, `model` from a file already installed, and `vad` from the download
  // location.
  assert.deepEqual(mac.whisper(), paths);
  assert.equal(mac.ffmpeg(), null);
  mac.init();
  assert.deepEqual(
    [env.QUORVEL_WHISPER_SERVER, env.QUORVEL_WHISPER_MODEL, env.QUORVEL_WHISPER_VAD],
    [paths.bin, paths.model, paths.vad],
  );

  const bundled = "C:\\app\\engine\\whisper-server.exe";
  const onWindows = { QUORVEL_WHISPER_SERVER: "C:\\mine.exe", LOCALAPPDATA: "C:\\L" };
  const seams = { appFolder: "C:\\app" };
  // `C:\mine.exe` is not listed in either call and is not the answer in either: the bundled copy
  // wins where it exists, else the download location is named.
  const bin = (files: string[]) => create("win32", computer(onWindows, { ...seams, files })).whisper().bin;
  assert.equal(bin([bundled]), bundled);
  assert.equal(bin([]), "C:\\L\\Quorvel\\engine\\whisper-server.exe");

  // The two programs lie in different PATH folders, so the search has to go through both entries.
  const path = { HOME: "/home/sara", PATH: "/usr/bin:/opt/tools" };
  const linux = create("linux", computer(path, { files: ["/opt/tools/whisper-server", "/usr/bin/ffmpeg"] }));
  assert.deepEqual(
    [linux.whisper().bin, linux.whisper().model, linux.ffmpeg()],
    ["/opt/tools/whisper-server", `/home/sara/.quorvel/engine/${MODEL}`, "/usr/bin/ffmpeg"],
  );
});

test("the mark in the menu bar stands for the brand's letter", (t) => {
  const appFolder = tempFolder(t);
  const titles: string[] = [];
  const icon = { setTitle: (text: string) => titles.push(text), setTooltip: () => {} };
  // Neither the brand file nor the image exists yet, so both have to be read after the platform is
  // made.
  const { tray } = create("darwin", computer({}, { appFolder }));
  writeFileSync(join(appFolder, "brand.json"), '{"tray":"ك"}');
  assert.deepEqual(tray.icon(), {});
  tray.setTitle(icon, "● ك");
  mkdirSync(join(appFolder, "assets"));
  const file = join(appFolder, "assets", "trayTemplate.png");
  writeFileSync(file, "");
  // Once the image is there it stands for the letter, which is then cut from the title: "● ك"
  // becomes "●", and "ك" alone becomes an empty title.
  assert.deepEqual(tray.icon(), { file });
  tray.setTitle(icon, "● ك");
  tray.setTitle(icon, "ك");
  assert.deepEqual(titles, ["● ك", "●", ""]);
});

test("a Mac that can't tell the front application answers nothing", async () => {
  assert.equal(await create("darwin", computer({})).frontApp(), "");
});
