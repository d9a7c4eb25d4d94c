import { constants, existsSync } from "node:fs";
import { access, mkdir, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { appBundleOf } from "../base/app-bundle.ts";
import type { InstallerDeps, Package } from "./install.ts";
import { SWAP_SH } from "./swap-script.ts";

const APP_NAME = "Quorvane.app";
const STAGED = ".Quorvane.update.app";
const TEAM = /^TeamIdentifier=(\S+)$/m;

/** The steps on macOS: from a disk image to a checked copy beside the installed application. Answers why not. */
export function installOnMac({ run, spawnDetached, execPath, pid }: InstallerDeps) {
  const succeeds = async (program: string, args: string[], timeout?: number) =>
    (await run(program, args, timeout ? { timeout } : {})).code === 0;
  const isIntact = (app: string) => succeeds("/usr/bin/codesign", ["--verify", "--deep", "--strict", app]);

  async function teamOf(app: string): Promise<string | undefined> {
    const { stdout, stderr } = await run("/usr/bin/codesign", ["-dv", "--verbose=4", app]);
    return TEAM.exec(`${stderr}\n${stdout}`)?.[1];
  }

  async function faultOf(app: string, installed: string): Promise<string | undefined> {
    if (!existsSync(app)) return "no_app";
    if (!(await isIntact(app))) return "bad_signature";
    const team = await teamOf(installed);
    if (!team || team !== (await teamOf(app))) return "wrong_team";
    const isAssessed = await succeeds("/usr/sbin/spctl", ["--assess", "--type", "execute", app]);
    return isAssessed ? undefined : "not_notarized";
  }

  /** The copy is checked again: the image could have changed while it was read. */
  async function copy(app: string, staged: string): Promise<string | undefined> {
    await remove(staged);
    if (!(await succeeds("/usr/bin/ditto", [app, staged], 300_000))) return "copy_failed";
    return (await isIntact(staged)) ? undefined : "bad_signature";
  }

  return async ({ file, dir, busy }: Package): Promise<string | undefined> => {
    const installed = appBundleOf(execPath);
    if (!installed) return "no_bundle";
    const folder = dirname(installed);
    const isWritable = await access(folder, constants.W_OK).then(
      () => true,
      () => false,
    );
    if (!isWritable) return "not_writable";

    const mount = join(dir, "Quorvel-update-mnt");
    const staged = join(folder, STAGED);
    const detach = () => succeeds("/usr/bin/hdiutil", ["detach", "-force", mount], 60_000);
    // A run that ended in the middle of this has left its image here.
    if (existsSync(mount)) await detach();
    await mkdir(mount, { recursive: true, mode: 0o700 });
    let fault: string | undefined;
    try {
      const how = ["-nobrowse", "-readonly", "-noverify", "-noautoopen", "-mountpoint", mount];
      if (!(await succeeds("/usr/bin/hdiutil", ["attach", ...how, file]))) return "mount_failed";
      const app = join(mount, APP_NAME);
      fault = await faultOf(app, installed);
      if (fault) return fault;
      fault = await copy(app, staged);
    } finally {
      await detach();
    }

    const script = join(dir, "Quorvel-update-swap.sh");
    if (!fault) await writeFile(script, SWAP_SH, { mode: 0o700 });
    if (!fault && busy()) fault = "busy";
    if (fault) await remove(staged);
    else spawnDetached("/bin/sh", [script, String(pid), installed, staged]);
    return fault;
  };
}

const remove = (path: string) => rm(path, { recursive: true, force: true });
