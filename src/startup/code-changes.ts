import { type FSWatcher, watch } from "node:fs";
import { join } from "node:path";
import { codeWatch } from "../app/index.ts";
import type { Timer } from "../base/clock.ts";
import { soon } from "../base/soon.ts";
import { appFolder } from "../platform/index.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";
import type { UpdatesPart } from "./updates.ts";

/** The log is written before the application goes. */
const LEAVE_MS = 600;
const BUSY_MS = 1500;
const BURST_MS = 200;

/**
 * Restarts the application when its code on the disk is no longer the code that runs, since somebody has installed or
 * edited it, and no meeting is in the way.
 */
export function addCodeChanges(run: Run, { store, pill, pages }: Parts, { busy }: Pick<UpdatesPart, "busy">) {
  const { desktop, clock, cfg, env, log, marker } = run;
  // Not the whole folder of the application: other runs build their pages there.
  const dirs = [join(appFolder(), "src"), pages.folder];
  const isFree = () => !store.busy() && !pill.isWriting() && !busy();
  let leaving: Timer | undefined;

  function relaunch(): void {
    // A call may have begun to record in the last moment.
    if (!isFree()) {
      leaving = clock.setTimeout(relaunch, BUSY_MS);
      return;
    }
    marker.clean("relaunch");
    desktop.app.relaunch();
    desktop.app.exit(0);
  }

  const { start, stop } = codeWatch.watch({
    dirs,
    archive: () => desktop.app.facts().archive,
    clock,
    isIdle: () => cfg.autoRestart !== false && isFree(),
    onStale(change) {
      log.warn("app.stale", change);
      log.warn("app.relaunch", { why: "code changed on disk" });
      leaving = clock.setTimeout(relaunch, LEAVE_MS);
    },
  });
  run.noteBuild(start.id);
  log.log("app.build", { build: start.id, files: start.files, pid: process.pid });

  /** With `KELOAPP_DEV` every edit counts at once. */
  let watchers: FSWatcher[] = [];
  const changed = new Set<string>();
  const burst = soon(clock, BURST_MS, follow);
  function follow(): void {
    const names = [...changed];
    changed.clear();
    if (names.some((name) => /\.[cm]?[jt]s$/.test(name))) relaunch();
    else if (names.some((name) => /\.(?:html|css)$/.test(name))) pill.reload();
  }

  return {
    start() {
      if (!env.KELOAPP_DEV) return;
      watchers = dirs.map((dir) =>
        watch(dir, { recursive: true, persistent: false }, (_, name) => {
          if (name) changed.add(name);
          burst.call();
        }).on("error", () => {}),
      );
    },
    stop() {
      stop();
      clock.clearTimeout(leaving);
      burst.stop();
      for (const watcher of watchers) watcher.close();
    },
    tray: {
      dev: () => [
        {
          label: "Restart automatically when the code changes",
          type: "checkbox" as const,
          checked: cfg.autoRestart !== false,
          click() {
            cfg.autoRestart = cfg.autoRestart === false;
            run.saveCfg();
          },
        },
      ],
    },
  };
}
