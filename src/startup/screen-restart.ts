import { createScreenRestart, isOnScreen } from "../shell/index.ts";
import { PERMISSION } from "../words/permissions.ts";
import type { Parts } from "./capabilities.ts";
import type { Run } from "./run.ts";

/**
 * Once the person has allowed it, macOS lets an application hear the computer's sound, and so the others in a call, only
 * after the application's restart: the window or the tray offers that.
 */
export function addScreenRestart(run: Run, { store }: Parts) {
  const { permissions, lang, account } = run;
  const restart = createScreenRestart({
    app: run.desktop.app,
    permissions,
    isBusy: () => store.busy(),
    markClean: run.marker.clean,
    warn: run.log.warn,
    clock: run.clock,
  });
  return {
    restart,
    tray: {
      top: () =>
        permissions.restartNeeded() && !isOnScreen(account.window())
          ? [{ label: PERMISSION.restart[lang()], enabled: !store.busy(), click: () => void restart() }]
          : [],
    },
  };
}
