import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { appFile, appFolder } from "./app-files.ts";
import type { PlatformId } from "./platform.ts";
import { isPackagedShell, isRelease, type ShellProcess, unpackedDir } from "./release.ts";
import {
  type AssetManifest,
  bundledFile,
  defaultManifest,
  engineFile,
  type Kind,
  pathRules,
} from "./speech-package.ts";

/** The process as the platform sees it; its exit ends guarded children on Windows. */
export type AppProcess = ShellProcess & {
  env: NodeJS.ProcessEnv;
  pid: number;
  arch: string;
  once(event: "exit", run: () => void): unknown;
  removeListener(event: "exit", run: () => void): unknown;
};

/** Takes the place of this computer's facts: a test plays another computer. */
export type PlatformSeams = {
  process?: AppProcess;
  exists?: (path: string) => boolean;
  homeFolder?: string;
  appFolder?: string;
  manifest?: AssetManifest;
  digestsFile?: string;
  release?: boolean;
  packaged?: () => boolean;
};

export type SystemFacts = ReturnType<typeof systemFacts>;

/** What the implementations build their answers from. The environment is read at each call, never kept. */
export function systemFacts(id: PlatformId, given: PlatformSeams) {
  const app = given.process ?? process;
  const folder = given.appFolder ?? appFolder();
  const manifest = given.manifest ?? defaultManifest();
  const exists = given.exists ?? existsSync;
  const unpacked = unpackedDir(folder);
  // The one Windows build is for x64, whatever processor runs it.
  const lookUp = { manifest, system: id, arch: id === "win32" ? "x64" : app.arch };
  const packaged = given.packaged ?? (() => isPackagedShell(app));

  return {
    process: app,
    exists,
    joinPath: pathRules(id).join,
    appFolder: folder,
    unpacked,
    digestsFile: given.digestsFile ?? appFile("scriptDigests", folder),
    systemHome: () => given.homeFolder ?? homedir(),
    env: (name: string) => app.env[name] || undefined,
    packaged,
    release: () => given.release ?? isRelease({ packaged: packaged(), dir: folder }),
    bundled: (kind: Kind) => bundledFile(kind, unpacked, lookUp),
    downloaded: (kind: Kind, engineDir: string) => engineFile(kind, engineDir, lookUp),
  };
}
