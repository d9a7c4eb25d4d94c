import { isOnScreen } from "../shell/index.ts";
import { PERMISSION } from "../words/permissions.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/**
 * Brings the speech package, with which this computer turns sound into text, on the first run; the meetings that waited for
 * it then go on.
 */
export function addSpeechPackage({ env, log, lang, account }: Run, { engine, store }: Parts) {
  return {
    start() {
      if (env.KELOAPP_NOHELPER) return undefined;
      engine.whenReady(() => log.log("engine.ready", { resumed: store.engineReady() }));
      // Also without downloads, a package that is already whole is put to use.
      const isWhole = engine.ready() && engine.plan().todo.length === 0;
      return isWhole || env.QUORVEL_ENGINE_DOWNLOAD !== "0" ? engine.start() : undefined;
    },
    stop: engine.stop,
    tray: {
      // The download goes on by itself some time after there is room again; this begins it at once, as the window does.
      top: () =>
        engine.status().state === "no-space" && !isOnScreen(account.window())
          ? [{ label: PERMISSION.download[lang()], click: () => void engine.start() }]
          : [],
    },
  };
}
