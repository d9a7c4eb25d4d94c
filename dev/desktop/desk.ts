import { attempt } from "../../src/base/attempt.ts";
import type { DesktopPage } from "../../src/desktop/index.ts";
import type { Surroundings } from "./surroundings.ts";

/** Keeps the page named Desktop in step with tray, notifications and dialogs, and carries back what is pressed there. */
export function showSurroundings(page: DesktopPage, sight: Surroundings["sight"]): () => void {
  const press = (channel: string, [about, choice]: unknown[]) => {
    if (channel === "tray" && Array.isArray(about)) sight.pressTray(...about.map(String));
    const notification = sight.notifications().find((one) => one.id === about);
    const dialog = sight.dialogs().find((one) => one.id === about);
    if (channel === "click") notification?.click();
    else if (channel === "dismiss") notification?.dismiss();
    else if (channel === "press") (notification ?? dialog)?.press(String(choice));
    else if (channel === "choose") dialog?.choose(choice ? String(choice) : null);
  };
  // What was pressed may have changed or gone in the same moment.
  page.onMessage((channel, args) => void attempt(() => press(channel, args)));
  const show = () => {
    const shown = { tray: sight.tray(), notifications: sight.notifications(), dialogs: sight.dialogs() };
    // Leaves out the functions behind their buttons, which can't be sent.
    page.send("sight", JSON.parse(JSON.stringify(shown)));
  };
  show();
  return show;
}
