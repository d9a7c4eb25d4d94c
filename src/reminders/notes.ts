import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { DRAFT_KINDS, type OnTime, shortCode } from "../client/index.ts";
import type { EmitDiag } from "../diagnostics/index.ts";
import type { Language } from "../words/language.ts";
import { type OnTimeWord, text, weekday } from "../words/on-time.ts";
import type { ReminderItem } from "./table.ts";

/** One system notification. Another one under the same key takes its place. */
export type ReminderNote = {
  key: string;
  title: string;
  body: string;
  silent: boolean;
  buttons: { text: string; press(): void }[];
  click(): void;
};

/** What a click leads to: the task, its mail draft, or the whole list. */
export type OpenReminder = (id: string | null, what: "item" | "draft" | "upcoming") => void;

export type NotesDeps = {
  /** Null when the system shows no notifications. */
  notify(note: ReminderNote): { close(): void } | null;
  open: OpenReminder;
  lang(): Language;
  platformId: string;
  /** This computer, as the server knows it. */
  deviceId(): string;
  clock: Clock;
  log: LogEvent;
  report: EmitDiag;
};

const SUMMARIES = {
  missed: { title: "missedTitle", event: "reminder.catch_up" },
  overflow: { title: "overflowTitle", event: "reminder.overflow" },
  digest: { title: "digestTitle", event: "reminder.digest" },
} as const;

/** What a reminder looks like, and what its buttons do. `store` holds the account's tasks, while there is one. */
export function createNotes(deps: NotesDeps, store: () => Pick<OnTime, "act" | "fired"> | undefined) {
  const { clock, log, report, open } = deps;
  const say = (word: OnTimeWord, values = {}) => text(word, deps.lang(), values);

  function notify(note: ReminderNote): { close(): void } | null {
    try {
      return deps.notify(note);
    } catch (error) {
      log("reminders-notify-failed", { code: shortCode(error) });
      return null;
    }
  }

  function bodyOf({ hide, meetingStartedAt }: ReminderItem): string {
    if (hide) return say("hiddenBody");
    const day = weekday(meetingStartedAt, deps.lang());
    return day ? say("dueFromMeeting", { day }) : say("dueNow");
  }

  function show(item: ReminderItem, { isSounding }: { isSounding: boolean }): void {
    const { id, at, kind, hide, windowType } = item;
    const now = clock.now();
    const secondsSince = () => Math.max(0, Math.round((clock.now() - at) / 1000));
    const reportAction = (action: string) =>
      report("reminder.action", { commitmentId: id, action, afterS: secondsSince() });

    function press(op: "done" | "snooze" | "mute"): void {
      reportAction(op);
      try {
        store()?.act(id, op);
        shown?.close();
      } catch (error) {
        log("reminders-action-failed", { code: shortCode(error) });
      }
    }
    function pressDraft(): void {
      reportAction("open_draft");
      open(id, "draft");
    }
    const others = (["done", "snooze"] as const).map((op) => ({ text: say(op), press: () => press(op) }));
    const last = DRAFT_KINDS.includes(kind)
      ? { text: say("openDraft"), press: pressDraft }
      : { text: say("stopReminding"), press: () => press("mute") };
    const shown = notify({
      key: `commit-${id}`,
      title: (!hide && item.text) || say("hiddenTitle"),
      body: bodyOf(item),
      silent: !isSounding,
      // Only macOS shows buttons.
      buttons: deps.platformId === "darwin" ? [...others, last] : [],
      click() {
        reportAction("open");
        open(id, "item");
      },
    });
    report("reminder.fired", {
      commitmentId: id,
      lateS: secondsSince(),
      windowType,
      sounding: isSounding,
      shown: shown !== null,
    });
    const fired = { deviceId: deps.deviceId(), at: new Date(now).toISOString(), sounding: isSounding };
    attempt(() => store()?.fired(id, fired));
  }

  return {
    show,
    summary(kind: keyof typeof SUMMARIES, count: number, isSounding: boolean): void {
      const { title, event } = SUMMARIES[kind];
      notify({
        key: `commit-${kind}`,
        title: say(title, { n: count }),
        body: say("openUpcoming"),
        silent: !isSounding,
        buttons: [],
        click: () => open(null, "upcoming"),
      });
      report(event, { count, sounding: isSounding });
    },
  };
}
