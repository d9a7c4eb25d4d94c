import { attempt } from "../base/attempt.ts";
import type { DesktopWords } from "../words/desktop.ts";

type StartFailureDeps = {
  words(): DesktopWords;
  /** Shows a line in the notice pill at the top of the screen. */
  flash(text: string, ms: number): void;
  /** Whether the person is looking at the app window, whose banner says it. */
  isSeen(): boolean;
  notify(notification: { title: string; body: string }): unknown;
  /** The app window's banner, where there is one. */
  showNotice(notice: { kind: "error"; code: string; text: string }): void;
};

/**
 * Says that a recording couldn't start: in the notice pill or the app window, and by a notification. Where nobody had pressed
 * Record, the tray goes on saying it until the next start.
 */
export function createStartFailure({ words, flash, isSeen, notify, showNotice }: StartFailureDeps) {
  let hint = "";
  return {
    /** Why the last automatic start failed; empty when it did not. */
    hint: () => hint,
    clear() {
      hint = "";
    },
    tell(failure: { auto: boolean; micOff: boolean; kind: string; msg: string }): void {
      if (failure.auto) hint = (failure.msg || failure.kind).slice(0, 60);
      const { captureFailedTitle: title, captureFailedBody, micBlockedBody } = words();
      const body = failure.micOff ? micBlockedBody : captureFailedBody;
      attempt(() => isSeen() || flash(title, 8000));
      attempt(() => notify({ title, body }));
      attempt(() => showNotice({ kind: "error", code: "capture_failed", text: `${title}. ${body}` }));
    },
  };
}
