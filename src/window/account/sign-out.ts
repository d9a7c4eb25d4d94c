import { within } from "../../base/within.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { UiState } from "../../ui/index.ts";
import type { Shown, Takes, WindowContext } from "../context.ts";
import { failureCode } from "../notices.ts";

export type SignOut = {
  actions: Takes<"signout" | "signout:cancel" | "signout:end">;
  state(shown: Shown): Pick<UiState, "signOutAsk">;
  forget(): void;
};

/** `asked`: the window asks first what becomes of the running meeting. */
type SignedOut = { asked: true } | { signedOut: boolean };

const STOPPED =
  "The meeting couldn’t be ended, so you’re still signed in. The meeting and its audio are kept on this device while the app keeps trying; you can sign out once it’s finished.";

/** How long a sign-out waits for the meeting's last words and minutes. A slow computer's may take longer. */
const FINISH_MS = 120_000;
const LOOK_MS = 200;
/** How long it waits for the server to hear of the last press. */
const FLUSH_MS = 2000;

/** The way out of an account. A running meeting must end first: without its account it would get no minutes. */
export function createSignOut(context: WindowContext): SignOut {
  const { client, account, clock, screen, slices, store, log, report } = context;
  /** The meeting that the question is about: with its end the question goes, and never comes back for another. */
  let asked: MeetingRecord | null = null;

  /** `session` is the one that the person meant: whoever has signed in since stays. */
  async function signOut(session: number): Promise<SignedOut> {
    slices.signIn.cancelFlow();
    asked = null;
    await within(clock, slices.decisions.dmFlush(), FLUSH_MS, "what was pressed last").catch(() => {});
    const signedOut = await account.signOut(session);
    if (!signedOut) report("app.signout_session_changed", { code: "session_changed", where: "signout" });
    return { signedOut };
  }

  async function endMeeting(meeting: MeetingRecord): Promise<boolean> {
    try {
      await slices.recording.actions["record:stop"]({ now: true });
    } catch (error) {
      log("signout-end-failed", { code: failureCode(error) });
      return false;
    }
    return store.cur !== meeting || meeting.status !== "recording";
  }

  /** Nobody's account takes its last words or writes its minutes once this one has gone. */
  async function comesToRest(meeting: MeetingRecord): Promise<boolean> {
    screen.view = "live";
    context.push();
    const latest = clock.now() + FINISH_MS;
    while (context.current() === meeting && clock.now() < latest)
      await new Promise<void>((resolve) => clock.setTimeout(resolve, LOOK_MS));
    return context.current() !== meeting;
  }

  async function endAndSignOut(): Promise<SignedOut> {
    if (!asked) return { signedOut: false };
    const meeting = asked;
    asked = null;
    const session = client.api.generation;
    // The next one may have begun before the question went.
    const isRunning = context.current() === meeting;
    if (isRunning && !((await endMeeting(meeting)) && (await comesToRest(meeting)))) {
      screen.notice = { kind: "error", code: "signout_stopped", text: STOPPED };
      return { signedOut: false };
    }
    // Whoever records again meanwhile has changed their mind.
    return context.current() ? { signedOut: false } : signOut(session);
  }

  return {
    actions: {
      signout() {
        const current = context.current();
        if (!current) return signOut(client.api.generation);
        asked = current;
        return { asked: true } satisfies SignedOut;
      },
      "signout:cancel"() {
        asked = null;
      },
      "signout:end": endAndSignOut,
    },
    state: ({ me, current }) => ({ signOutAsk: me !== null && current !== null && current === asked }),
    forget() {
      asked = null;
    },
  };
}
