import { attempt } from "../base/attempt.ts";
import type { Contexts } from "../context/index.ts";
import type { MenuItem } from "../desktop/index.ts";
import type { Meetings, Recovery } from "../meetings/index.ts";
import type { Summarizer } from "../minutes/index.ts";
import type { Engine } from "../platform/index.ts";
import type { RewriteDeps } from "../rewrite/index.ts";
import type { MeetingWindow, NoticePill, PageFiles, ShellNotifications } from "../shell/index.ts";
import type { UpdaterDeps } from "../updates/index.ts";
import type { TrayWords } from "../words/tray.ts";
import { addAccount } from "./account.ts";
import { addAnalytics } from "./analytics.ts";
import { addCalls } from "./calls.ts";
import { addCodeChanges } from "./code-changes.ts";
import { addNewDay } from "./new-day.ts";
import type { Recording } from "./recording.ts";
import { addReminders } from "./reminders.ts";
import { addRewrite } from "./rewrite.ts";
import type { Run } from "./run.ts";
import { addScreenRestart } from "./screen-restart.ts";
import type { Speech } from "./speech.ts";
import { addSpeechPackage } from "./speech-package.ts";
import { addUpdates } from "./updates.ts";
import { addVaults } from "./vaults.ts";

/** What a capability gives start-up: each has a file of its own here, and a line in the list below. */
type Capability = {
  /** Called once the application is ready. A failure is recorded and stops nothing else. */
  start?(): unknown;
  /** Called when the application quits. */
  stop?(): void;
  /** Its lines in the tray's menu, read anew each time the menu is built. */
  tray?: Partial<Record<TrayPlace, (T: TrayWords) => MenuItem[]>>;
};

/** The places in the tray's menu for such lines; "dev" shows outside a release only. */
type TrayPlace = "top" | "writing" | "calls" | "account" | "dev";

/** The long-lived parts that a capability can lean on. */
export type Parts = {
  store: Meetings;
  recording: Recording;
  recovery: Recovery;
  speech: Speech;
  engine: Engine;
  summarizer: Summarizer;
  rewriting: Pick<RewriteDeps, "model" | "hosts">;
  pill: NoticePill;
  notifications: ShellNotifications;
  meetingWindow: MeetingWindow;
  pages: PageFiles;
  contexts(): Contexts;
  /** What a trial of the updates gives in place of a release's own. */
  trialUpdates?: Partial<UpdaterDeps> | undefined;
};

/** Each under the name that its start is reported by, in the order in which they start. */
function capabilitiesOf(run: Run, parts: Parts) {
  const shiftkey = addRewrite(run, parts);
  const screen = addScreenRestart(run, parts);
  const reminders = addReminders(run, parts);
  const updates = addUpdates(run, parts, parts.trialUpdates);
  const analytics = addAnalytics(run);
  return {
    shiftkey,
    // Before the window: what the last run had planned is read before the account's tasks arrive.
    reminders,
    calldetect: addCalls(run, parts),
    engine: addSpeechPackage(run, parts),
    // The first opening counts before there is any session.
    analytics,
    window: addAccount(run, parts, {
      restart: screen.restart,
      reminders,
      rewrite: shiftkey,
      updates,
      analytics,
    }),
    day: addNewDay(run),
    updater: updates,
    code: addCodeChanges(run, parts, updates),
    screen,
    vaults: addVaults(run, parts),
  };
}

export function addCapabilities(run: Run, parts: Parts) {
  const capabilities = capabilitiesOf(run, parts);
  const all: [string, Capability][] = Object.entries(capabilities);
  return {
    ...capabilities,
    start(): void {
      for (const [name, { start }] of all) if (start) run.guard.start(name, start);
    },
    stop(): void {
      for (const [, { stop }] of all) if (stop) attempt(stop);
    },
    tray: (place: TrayPlace, T: TrayWords) => all.flatMap(([, { tray }]) => tray?.[place]?.(T) ?? []),
  };
}
