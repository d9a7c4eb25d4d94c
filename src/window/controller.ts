import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { isAtWork } from "../record/index.ts";
import type { ActionName } from "../ui/index.ts";
import type { Takes, WindowContext } from "./context.ts";
import type { WindowDeps } from "./deps.ts";
import { info, noticeOf } from "./notices.ts";
import { makeSlices, type Slices } from "./slices.ts";
import { buildState } from "./state.ts";

export type ActionResult = { ok: true; result?: unknown } | { ok: false; error: string };

export type Controller = ReturnType<typeof createController>;

/** An action that takes longer shows what it has changed so far: a press must not seem lost on a slow line. */
const SHOW_MS = 100;

/**
 * The window's side in the main process. It holds all that the window shows, and does what the window asks for;
 * after each action the page gets the whole state anew. It lives as long as the application, whether or not a
 * window is open.
 */
export function createController(deps: WindowDeps) {
  const { client, store, clock, log } = deps;
  const context: WindowContext = {
    ...deps,
    slices: {} as Slices,
    screen: { view: "home", selected: null, remote: null, justEnded: null, notice: null },
    me: deps.account.shownMe,
    current: () => (isAtWork(store.cur?.status) ? store.cur : null),
    meetingOf({ meetingId }) {
      const named = meetingId ? String(meetingId) : null;
      return named ?? context.current()?.id ?? context.screen.selected;
    },
    updateMe: client.changeMe,
    push() {
      // A state that can't be built or sent is followed by the next one.
      attempt(() => deps.send(buildState(context)));
    },
    fail(error) {
      const notice = noticeOf(error);
      // The person who pressed has signed out meanwhile: the next one needn't know.
      if (notice.code === "session_changed") return;
      context.screen.notice = notice;
      log("ui-error", { code: notice.code });
    },
    forgetAccount() {
      for (const slice of Object.values(context.slices)) if ("forget" in slice) slice.forget();
    },
  };
  const slices = Object.assign(context.slices, makeSlices(context));
  const { screen, push } = context;

  const actions = {
    ...slices.navigation.actions,
    ...slices.signIn.actions,
    ...slices.signOut.actions,
    ...slices.accountDeletion.actions,
    ...slices.onboarding.actions,
    ...slices.permissions.actions,
    ...slices.settings.actions,
    ...slices.devices.actions,
    ...slices.recording.actions,
    ...slices.live.actions,
    ...slices.follow.actions,
    ...slices.cards.actions,
    ...slices.decisions.actions,
    ...slices.minutes.actions,
    ...slices.speakers.actions,
    ...slices.recap.actions,
    ...slices.home.actions,
    ...slices.meetingsList.actions,
    ...slices.sharing.actions,
    ...slices.onTime.actions,
  } satisfies Takes<ActionName>;
  const known = new Map<string, (payload: object) => unknown>(Object.entries(actions));

  /**
   * Does one of the window's actions, for the page or for another part of the application. The page only waits for the
   * next state.
   */
  async function handle(name: string, payload?: unknown): Promise<ActionResult> {
    // The page asks every second while permissions show: a needless state would be drawn under the person's typing.
    if (name === "perm:poll") {
      if (slices.permissions.hasChanged()) push();
      return { ok: true };
    }
    const act = known.get(name);
    if (!act) {
      screen.notice = { kind: "error", code: "bad_request", text: "Unknown action." };
      push();
      return { ok: false, error: "unknown_action" };
    }
    let answer: ActionResult;
    const waiting = clock.setTimeout(push, SHOW_MS);
    try {
      const result = await act(isRecord(payload) ? payload : {});
      answer = { ok: true, ...(result !== undefined && { result }) };
    } catch (error) {
      context.fail(error);
      answer = { ok: false, error: noticeOf(error).code };
    }
    clock.clearTimeout(waiting);
    push();
    return answer;
  }

  return {
    handle,
    push,
    liveView: slices.live.liveView,
    shownMeeting: slices.navigation.shownMeeting,
    isOccupied: slices.navigation.isOccupied,
    viewOrg: slices.home.viewOrg,
    isBusy: () => context.current() !== null,
    /** Before the window or the application goes: what was pressed last can't be taken back any more. */
    flushCards: slices.cards.flushCards,
    beforeQuit: slices.recording.beforeQuit,
    /** A line from the rest of the application. */
    showNotice({ kind, code, text }: { kind?: string; code?: string; text?: string }): void {
      if (!text) return;
      const line = info((code || "notice").slice(0, 40), text.slice(0, 400));
      screen.notice = kind === "info" ? line : { ...line, kind: "error" };
      push();
    },
    askSignin: slices.signIn.askSignin,
    guestLimited: slices.signIn.guestLimited,
    sessionEnded: slices.signIn.sessionEnded,
    autoAiConsent: slices.onboarding.autoAiConsent,
  };
}
