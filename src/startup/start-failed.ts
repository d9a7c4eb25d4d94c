import { language } from "../app/index.ts";
import { faultOf, messageOf } from "../base/error-message.ts";
import type { Desktop } from "../desktop/index.ts";
import { copy } from "../words/desktop.ts";

/**
 * Says why the application can't start, and ends it. Neither settings nor log may be there: a full disk and a folder
 * that can't be made are the usual reasons.
 */
export function startFailed({ app, dialogs }: Pick<Desktop, "app" | "dialogs">, error: unknown): void {
  console.error(`The application could not start: ${faultOf(error)}`);
  const { startFailedTitle: message, startFailedBody, quit } = copy(language.fromApp(app, {}));
  const end = () => app.exit(1);
  app.on("ready", () => {
    const detail = startFailedBody(messageOf(error));
    void dialogs.message({ kind: "error", message, detail, buttons: [quit] }).then(end, end);
  });
}
