import { constants, existsSync } from "node:fs";
import { access, mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { appBundleOf } from "../base/app-bundle.ts";
import type { InstallerDeps, Package, Steps } from "./install.ts";
import { SWAP_SH } from "./swap-script.ts";
import { isNewer } from "./version.ts";

const APP_NAME = "Quorvane.app";
const STAGED = ".Quorvane.update.app";
const TEAM = /^TeamIdentifier=(\S+)$/m;

/**
 * The steps on macOS: from a disk image to a checked copy beside the installed application. A script puts that copy in its
 * place once the application has quit.
 */
export function installOnMac({ run, spawnDetached, execPath, pid, currentVersion }: InstallerDeps): Steps {
  const succeeds = async (program: string, args: string[], timeout?: number) =>
    (await run(program, args, timeout ? { timeout } : {})).code === 0;
  const isIntact = (app: string) => succeeds("/usr/bin/codesign", ["--verify", "--deep", "--strict", app]);

  async function teamOf(app: string): Promise<string | undefined> {
    const { stdout, stderr } = await run("/usr/bin/codesign", ["-dv", "--verbose=4", app]);
    return TEAM.exec(`${stderr}\n${stdout}`)?.[1];
  }

  /**
   * Has the system's tool compare the team. A package may hold names that look like the tool's own lines, so what is
   * printed of a package proves nothing.
   */
  function isOf(team: string, app: string): Promise<boolean> {
    const requirement = `=anchor apple generic and certificate leaf[subject.OU] = "${team}"`;
    return succeeds("/usr/bin/codesign", ["--verify", "-R", requirement, app]);
  }

  async function versionOf(app: string): Promise<string> {
    const key = ["-extract", "CFBundleShortVersionString", "raw", "-o", "-"];
    return (await run("/usr/bin/plutil", [...key, join(app, "Contents/Info.plist")])).stdout;
  }

  async function faultOf(app: string, installed: string): Promise<string | undefined> {
    if (!(await isIntact(app))) return "bad_signature";
    const team = await teamOf(installed);
    if (!team || !(await isOf(team, app))) return "wrong_team";
    const isAssessed = await succeeds("/usr/sbin/spctl", ["--assess", "--type", "execute", app]);
    if (!isAssessed) return "not_notarized";
    return isNewer(await versionOf(app), currentVersion) ? undefined : "not_newer";
  }

  async function copy(app: string, staged: string): Promise<string | undefined> {
    if (!existsSync(app)) return "no_app";
    await remove(staged);
    return (await succeeds("/usr/bin/ditto", [app, staged], 300_000)) ? undefined : "copy_failed";
  }

  async function detach(mount: string): Promise<void> {
    if (existsSync(mount)) await succeeds("/usr/bin/hdiutil", ["detach", "-force", mount], 60_000);
  }

  async function prepare({ file, dir, busy }: Package, installed: string): Promise<string | undefined> {
    const mount = join(dir, "Quorvel-update-mnt");
    const staged = stagedBeside(installed);
    await detach(mount);
    await mkdir(mount, { recursive: true, mode: 0o700 });
    try {
      const how = ["-nobrowse", "-readonly", "-noverify", "-noautoopen", "-mountpoint", mount];
      if (!(await succeeds("/usr/bin/hdiutil", ["attach", ...how, file]))) return "mount_failed";
      // The copy is checked, not the image: the copy is what will run, and the image could change meanwhile.
      const fault = (await copy(join(mount, APP_NAME), staged)) ?? (await faultOf(staged, installed));
      if (fault) return fault;
    } finally {
      await detach(mount);
    }
    const script = join(dir, "Quorvel-update-swap.sh");
    await writeFile(script, SWAP_SH, { mode: 0o700 });
    if (busy()) return "busy";
    spawnDetached("/bin/sh", [script, String(pid), installed, staged]);
    return undefined;
  }

  return async (from) => {
    const installed = appBundleOf(execPath);
    if (!installed) return "no_bundle";
    const isWritable = await access(dirname(installed), constants.W_OK).then(
      () => true,
      () => false,
    );
    if (!isWritable) return "not_writable";
    let fault: string | undefined = "failed";
    try {
      fault = await prepare(from, installed);
      return fault;
    } finally {
      if (fault) await remove(stagedBeside(installed));
    }
  };
}

const stagedBeside = (installed: string) => join(dirname(installed), STAGED);
const remove = (path: string) => rm(path, { recursive: true, force: true });
