import { applicationMenu, crashReport } from "../app/index.ts";
import { attempt } from "../base/attempt.ts";
import { errorCodeOf } from "../base/error-message.ts";
import { token } from "../base/token.ts";
import type { Meetings } from "../meetings/index.ts";
import type { NoticePill, ShellNotifications, ShellTray } from "../shell/index.ts";
import type { Opened } from "./opened.ts";
import type { Run } from "./run.ts";
import type { makeSpeech } from "./speech.ts";

type Needs = {
  run: Run;
  store: Meetings;
  speech: ReturnType<typeof makeSpeech>;
  pill: NoticePill;
  tray: ShellTray;
  notifications: ShellNotifications;
  opened: Opened;
  finishInterrupted(): unknown;
  /** What waits for the application to be ready. */
  startCapabilities(): void;
  /** Has a recorder page stand by. */
  prepareRecorder(): void;
};

const MEDIA = ["media", "display-capture"];

/** Opens what the person sees and starts the work in the background, once and in order. Answers how to stop it. */
export function onReady(needs: Needs): () => void {
  const { run, store, speech, pill, tray, opened } = needs;
  const { desktop, platform, clock, brand, cfg, diag, guard, log, marker } = run;
  const { app, media } = desktop;

  try {
    app.setAboutPanel({ name: brand.display, version: run.metadata.version });
    // Elsewhere no menu is wanted. Without this call, the shell would show one of its own.
    app.setMenu(platform.id === "darwin" ? applicationMenu(brand.display) : null);
  } catch (error) {
    diag.emit("app.menu_failed", { code: token(errorCodeOf(error) || "menu") }, "warn");
  }
  app.on("shutdown", () => void marker.clean("shutdown"));

  speech.rules.setEngine(cfg.sttEngine ?? "cohere");
  speech.rules.setLang(cfg.sttLang ?? "auto");

  // The recorder page hears. The app window is refused the microphone, whatever a script in it asks for.
  media.setPermissionRule(
    (page, permission) => MEDIA.includes(permission) && page !== run.account.window()?.page,
  );

  // The queue of the last run is read first, so that its crash joins what it had not sent.
  attempt(() => void diag.init().catch(() => {}));
  attempt(diag.startUploader);
  const crash = attempt(() => crashReport(run.lastRun, clock.now()));
  if (crash) diag.emit("app.crash_report", crash, "error");
  run.permissions.status("screen");
  if (platform.id === "darwin" && !run.account.isOn()) void media.askForMicrophone().catch(() => false);

  tray.make();
  const link = opened.openPending();
  pill.make();
  tray.buildMenu();
  needs.prepareRecorder();

  const timers = [
    clock.setTimeout(() => {
      attempt(() => store.tidyInterrupted());
      void store.ensureDocs().catch(() => {});
      // With an account they wait until it is known, so that the server's copies of these meetings end, too.
      if (!run.account.isOn()) attempt(needs.finishInterrupted);
    }, 5000),
    clock.setTimeout(() => {
      if (cfg.notifyAsked) return;
      cfg.notifyAsked = true;
      run.saveCfg();
      const words = run.words();
      needs.notifications.meetingNote(words.notifyTitle, words.notifyBody);
    }, 4000),
    clock.setTimeout(tray.buildMenu, 1500),
    ...(link ? [clock.setTimeout(() => attempt(() => opened.openLink(link)), 2500)] : []),
  ];

  needs.startCapabilities();
  log.log("startup.done", { unavailable: guard.list() });

  return () => {
    for (const timer of timers) clock.clearTimeout(timer);
  };
}
