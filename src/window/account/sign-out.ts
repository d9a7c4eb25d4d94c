import type { MeetingRecord } from "../../record/index.ts";
import type { UiState } from "../../ui/index.ts";
import { SOUT } from "../../words/sign-in.ts";
import type { Shown, Takes, WindowContext } from "../context.ts";
import { failureCode } from "../notices.ts";

export type SignOut = {
  actions: Takes<"signout" | "signout:cancel" | "signout:end">;
  state(shown: Shown): Pick<UiState, "signOutAsk">;
  forget(): void;
};

/** `asked`: the window asks first what becomes of the running meeting. */
type SignedOut = { asked: true } | { signedOut: boolean };

/** How long a sign-out waits for the meeting's last words and minutes. */
const MINUTES_MS = 120_000;
const LOOK_MS = 200;

/** The way out of an account. A running meeting must end first, or the account stays. */
export function createSignOut(context: WindowContext): SignOut {
  const { client, account, clock, screen, slices, store, log, report } = context;
  /** The meeting that the question is about: with its end the question goes, and never comes back for another. */
  let asked: MeetingRecord | null = null;

  /** `session` is the one that the person meant: an account that has signed in since stays. */
  async function signOut(session: number): Promise<SignedOut> {
    slices.signIn.cancelFlow();
    asked = null;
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

  /** Without the account, the server would write none. Answers whether they came in time. */
  async function waitForMinutes(): Promise<boolean> {
    screen.view = "live";
    const latest = clock.now() + MINUTES_MS;
    while (context.current() && clock.now() < latest)
      await new Promise<void>((resolve) => clock.setTimeout(resolve, LOOK_MS));
    return !context.current();
  }

  async function endAndSignOut(): Promise<SignedOut> {
    if (!asked) return { signedOut: false };
    asked = null;
    const session = client.api.generation;
    const current = context.current();
    if (!current || ((await endMeeting(current)) && (await waitForMinutes()))) return signOut(session);
    screen.notice = { kind: "error", code: "signout_stopped", text: SOUT.stopped.en };
    return { signedOut: false };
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
