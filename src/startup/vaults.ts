import { join } from "node:path";
import type { Timer } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { singleFlight } from "../base/single-flight.ts";
import { weave } from "../insight/index.ts";
import { createVaults, ensureOrgVault, noteNames, syncVaults } from "../vaults/index.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/** The vaults are built so long after the start, which has enough to do. */
const BUILD_MS = 25_000;
/** To be raised when all meetings have to be woven anew. */
export const GRAPH = 1;

/** The owner's vaults, folders of linked notes that follow every meeting. A release writes none. */
export function addVaults(run: Run, { store, notifications }: Pick<Parts, "store" | "notifications">) {
  const { platform, env, clock, cfg, log } = run;
  if (platform.release()) return {};
  const home = platform.home();
  const root = env.KELOAPP_VAULTS || join(home, "Documents");
  const vaults = createVaults({
    root,
    home,
    noteOf: noteNames(store),
    trash: (file) => run.desktop.files.trash(file),
    log: store.options.log,
  });
  store.vault = { ...vaults.hooks, ensureOrgVault };

  const buildVaults = singleFlight(async () => {
    try {
      const woven = await weave(store);
      const written = await syncVaults(store);
      await vaults.settled();
      const { changed, ...others } = woven;
      log.log("vaults.built", { retagged: changed, ...others, written });
      // Without meetings there is nothing to tell.
      if (changed + written > 0)
        notifications.meetingNote(
          "Obsidian vaults ready",
          `${changed} meetings mapped into the topic graph, ${written} written to your vaults (Orrin Work Vault, Personal Vault).`,
        );
      return { ...woven, written };
    } catch (error) {
      log.warn("vaults.build_failed", { error: faultOf(error, 120) });
      return null;
    }
  });

  let timer: Timer | undefined;
  return {
    buildVaults,
    start() {
      timer = clock.setTimeout(() => {
        if (cfg.vaultsBuilt && cfg.graphWoven === GRAPH) return;
        cfg.vaultsBuilt = true;
        cfg.graphWoven = GRAPH;
        run.saveCfg();
        void buildVaults();
      }, BUILD_MS);
    },
    stop() {
      clock.clearTimeout(timer);
      vaults.stop();
    },
    tray: {
      dev: () => [
        { label: "Rebuild Obsidian vaults (rebuild the topic graph)", click: () => void buildVaults() },
      ],
    },
  };
}
