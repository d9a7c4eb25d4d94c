import { join } from "node:path";
import { faultOf } from "../base/error-message.ts";
import { WIN_PUBLISHER } from "../client/index.ts";
import { isAtWork } from "../record/index.ts";
import {
  createInstaller,
  createUpdater,
  nodeRunner,
  platformKeyOf,
  type Updater,
  type UpdaterDeps,
} from "../updates/index.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/** The window shows that the update is installed before the application goes. */
const QUIT_MS = 800;

/** A release tells of newer versions and installs them. With `trial`, tests do so outside a release. */
export function addUpdates(run: Run, { store }: Pick<Parts, "store">, trial: Partial<UpdaterDeps> = {}) {
  const { desktop, platform, clock, log, marker } = run;
  const { app } = desktop;

  /** No update while any meeting records or is written: minutes can be made anew for an old one, too. */
  const busy = () => store.busy() || store.list().some(({ status }) => isAtWork(status));

  function quit(): void {
    clock.setTimeout(() => {
      try {
        app.quit();
      } catch {
        // Otherwise the next start would report a crash.
        marker.clean("update");
        app.exit(0);
      }
    }, QUIT_MS);
  }

  function make(): Updater {
    const { settingsFolder, executable } = app.facts();
    const currentVersion = run.metadata.version;
    return createUpdater({
      enabled: platform.release(),
      currentVersion,
      platformKey: platformKeyOf(platform.id, process.arch),
      dir: join(settingsFolder, "updates"),
      fetch: desktop.fetch,
      hostSwitch: run.hostSwitch,
      installer: createInstaller({
        ...nodeRunner,
        platform: platform.id,
        execPath: executable,
        pid: process.pid,
        env: run.env,
        winPublisher: WIN_PUBLISHER,
        currentVersion,
      }),
      busy,
      quit,
      onChange: run.account.refresh,
      log: (event, fields) => log.log(`updater.${event.slice(0, 40)}`, fields),
      clock,
      ...trial,
    });
  }

  let updater: Updater | undefined;
  try {
    updater = make();
  } catch (error) {
    log.warn("updater.unavailable", { message: faultOf(error, 120) });
  }
  return { busy, updater, start: () => updater?.start(), stop: () => updater?.stop() };
}

export type UpdatesPart = ReturnType<typeof addUpdates>;
