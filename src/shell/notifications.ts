import { cutText } from "../base/cut-text.ts";
import { faultOf } from "../base/error-message.ts";
import { firstWords } from "../base/first-words.ts";
import type { LogEvent } from "../base/log.ts";
import type { Desktop, Notification, NotificationOptions } from "../desktop/index.ts";
import type { SilenceAsk } from "../recorder/index.ts";

type NotificationsDeps = {
  desktop: Pick<Desktop, "notifications">;
  flash(text: string, ms?: number): void;
  /** Takes away what the pill shows. */
  hideFlash(): void;
  openMeeting(id: string): void;
  rebuildTray(): void;
  warn: LogEvent;
  /** The person sees in the app window what there is to say of this meeting. */
  isSeen(id: string): boolean;
  /** Shows the app window on a view; false when there is none to show. */
  openApp(view: "live" | "meeting", id?: string): boolean;
  isBusy(): boolean;
  shareWords(sharer: string): { title: string; body: string };
  answerSilence: { keep(origin: "notification"): void; end(): void };
  retryMicrophone(): void;
};

/** Six lines or so: all that the notices of a meeting have to say. */
const PILL_MOST = 320;
const UNTIL_CLOSED_MS = 24 * 3_600_000;

/** The system's notifications. Each is held while it stands: one that nobody holds stops answering the person. */
export function createNotifications(deps: NotificationsDeps) {
  const { desktop, flash, warn } = deps;
  const standing = new Set<Notification>();
  let silence: Notification | null = null;
  let asked: SilenceAsk | null = null;
  let isAskedInPill = false;
  let microphone: Notification | null = null;

  function notify(options: NotificationOptions, onClick?: () => void): Notification | null {
    if (!desktop.notifications.supported()) return null;
    const notification = desktop.notifications.create(options);
    standing.add(notification);
    notification.on("closed", () => standing.delete(notification));
    notification.on("click", () => {
      standing.delete(notification);
      onClick?.();
    });
    notification.show();
    return notification;
  }

  /** In the pill, unless the person sees it in the app window. */
  function flashOf(id: string | undefined, text: string, ms: number): void {
    if (id === undefined || !deps.isSeen(id)) flash(text, ms);
  }

  function guarded(event: string, run: () => void): void {
    try {
      run();
    } catch (error) {
      warn(event, { message: faultOf(error, 120) });
    }
  }

  /** In the pill too, so that it is seen where the system blocks this application's notifications. */
  function meetingNote(title: string, body: string, id?: string, inPill = body): void {
    const first = /[.!?؟…]$/.test(title) ? title : `${title}.`;
    flashOf(id, firstWords(`${first} ${inPill}`, PILL_MOST), 7000);
    guarded("notice.failed", () => {
      notify({ title, body }, id === undefined ? undefined : () => deps.openMeeting(id));
    });
  }

  /** Somebody shared a meeting. Never its title or its minutes: the screen may be shared. */
  function sharedNote({ id, name }: { id: string; name: string }): void {
    if (deps.isBusy()) return;
    guarded("share.notify_failed", () => {
      notify(deps.shareWords(cutText(name, 80)), () => deps.openApp("meeting", id));
    });
  }

  function silenceNotify(kind: "ask" | "close", ask?: SilenceAsk): void {
    silence?.close();
    silence = null;
    asked = (kind === "ask" && ask) || null;
    endAskInPill();
    placeSilenceQuestion();
  }

  /** Asks the question outside the app window for as long as nobody sees its card there. */
  function placeSilenceQuestion(): void {
    const ask = asked && !deps.isSeen(asked.id) ? asked : null;
    if (!ask) endAskInPill();
    if (!ask || isAskedInPill) return;
    // Where the system shows no notifications, nobody would see the question before the meeting ends.
    isAskedInPill = true;
    // While anything is heard the meeting doesn't end, and the question stands.
    flash(`${ask.title} ${ask.line}`, UNTIL_CLOSED_MS);
    // A notification that the person has put away isn't shown again.
    if (silence) return;
    guarded("silence.notify_failed", () => {
      silence = notify(
        { title: ask.title, body: ask.line, urgency: "critical", stays: true, buttons: [ask.keep, ask.end] },
        () => {
          if (!deps.openApp("live")) deps.openMeeting(ask.id);
        },
      );
      silence?.on("button", (index) =>
        index === 1 ? deps.answerSilence.end() : deps.answerSilence.keep("notification"),
      );
    });
  }

  function endAskInPill(): void {
    if (isAskedInPill) deps.hideFlash();
    isAskedInPill = false;
  }

  function audioNotify(
    kind: "stopped" | "resumed" | "cleared",
    words: { title: string; body?: string },
    meeting?: { id?: string } | null,
  ): void {
    microphone?.close();
    microphone = null;
    deps.rebuildTray();
    if (kind === "resumed") flashOf(meeting?.id, words.title, 2500);
    if (kind !== "stopped") return;
    flashOf(meeting?.id, words.title, 7000);
    guarded("meeting.audio_notify_failed", () => {
      microphone = notify(
        { title: words.title, body: words.body ?? "", urgency: "critical", stays: true },
        () => {
          if (meeting?.id) deps.openMeeting(meeting.id);
          deps.retryMicrophone();
        },
      );
    });
  }

  return {
    meetingNote,
    sharedNote,
    silenceNotify,
    placeSilenceQuestion,
    audioNotify,
    flashOf,
    notify,
  };
}

export type ShellNotifications = ReturnType<typeof createNotifications>;
