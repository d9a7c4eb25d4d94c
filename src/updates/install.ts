import { faultCode } from "./fault-code.ts";
import { installOnMac } from "./install-mac.ts";
import { installOnWindows } from "./install-windows.ts";
import type { Programs } from "./run-program.ts";

export type Package = {
  file: string;
  /** The updates folder. */
  dir: string;
  /** Asked last of all, since checking and copying take minutes: the application is about to quit. */
  busy(): boolean;
};
export type InstallResult = { ok: true } | { ok: false; code: string };
export type Installer = {
  install(from: Package): Promise<InstallResult>;
  /** Removes what an installation has left outside the updates folder, or attached in it, when it was cut short. */
  tidy(dir: string): Promise<void>;
};
/** What an operating system needs for it. */
export type Steps = {
  /** Answers why not. */
  install(from: Package): Promise<string | undefined>;
  tidy?: Installer["tidy"];
};

export type InstallerDeps = Programs & {
  /** The operating system, as Node.js names it. */
  platform: string;
  /** The maker's signature is on every older version, too. */
  currentVersion: string;
  /** The running program, its process and its environment. */
  execPath: string;
  pid: number;
  env: NodeJS.ProcessEnv;
  winPublisher: string;
};

/**
 * Prepares the replacement of the installed application, if the system's own tools say that the package is the
 * maker's. It is finished once the application has quit. A refusal leaves everything as it was.
 */
export function createInstaller(deps: InstallerDeps): Installer {
  const run: Programs["run"] = (...call) =>
    deps.run(...call).catch((error: unknown) => ({ code: -1, stdout: "", stderr: String(error) }));
  const systems: Record<string, (deps: InstallerDeps) => Steps> = {
    darwin: installOnMac,
    win32: installOnWindows,
  };
  const steps = systems[deps.platform]?.({ ...deps, run });
  return {
    async install(from) {
      try {
        const code = steps ? await steps.install(from) : "unsupported";
        return code ? { ok: false, code } : { ok: true };
      } catch (failure) {
        return { ok: false, code: faultCode(failure) ?? "install_failed" };
      }
    },
    tidy: async (dir) => steps?.tidy?.(dir).catch(() => {}),
  };
}
