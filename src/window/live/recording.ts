import { guestLeft, LINKS } from "../../client/index.ts";
import type { MeetingRecord } from "../../record/index.ts";
import type { EndingView, RecordingActions, RecordNotice, UiState } from "../../ui/index.ts";
import type { Shown, Takes, WindowContext } from "../context.ts";
import { failureCode, need, Refused } from "../notices.ts";
import { createEnding } from "./ending.ts";

export type RecordingSlice = {
  actions: Takes<keyof RecordingActions>;
  state(shown: Shown): Pick<UiState, "recordNotice">;
  forget(): void;
  /** While End can still be taken back. */
  endingView(meeting: MeetingRecord): EndingView | null;
  /** The application is about to end. */
  beforeQuit(): void;
};

/** Starting and ending a recording, and what people must know before they record others. */
export function createRecordingSlice(context: WindowContext): RecordingSlice {
  const { recording, recovery, recordingNotice, screen, slices, log } = context;
  const ending = createEnding(context);
  let notice: RecordNotice | null = null;

  async function startRecording(): Promise<void> {
    await recording.start();
    screen.view = "live";
  }

  function wasNoticeRead(): boolean {
    const user = context.me()?.user;
    return !user || Boolean(user.onboarding?.recordingNoticeAt) || recordingNotice.wasRead(user.id);
  }

  function start(): Promise<void> | undefined {
    screen.notice = null;
    // Only what the server has said in this run counts: without a connection the guest couldn't sign in, and what is
    // said now would be lost.
    if (guestLeft(context.client.getMe()) === 0) slices.signIn.askSignin("quota", "freeMeetingUsed");
    else if (wasNoticeRead()) return startRecording();
    else notice = { mode: "first" };
    return undefined;
  }

  async function confirm(): Promise<void> {
    const isWaiting = notice?.mode === "first";
    notice = null;
    const me = context.me();
    if (!me || !isWaiting) return;
    const recordingNoticeAt = new Date(context.clock.now()).toISOString();
    recordingNotice.read(me.user.id, recordingNoticeAt);
    // The recording doesn't wait for the server: a slow line would cost the beginning of the meeting.
    context.updateMe({ onboarding: { recordingNoticeAt } }).catch((error: unknown) => {
      log("notice-sync-failed", { code: failureCode(error) });
    });
    await startRecording();
  }

  async function recover(action: "continue" | "end", payload: { readonly id?: unknown }) {
    need(payload, "id");
    screen.notice = null;
    const answer = await recovery[action](String(payload.id));
    if (!answer.ok) throw new Refused("conflict");
    return answer;
  }

  return {
    actions: {
      "record:start": start,
      "record:stop": ({ now }) => ending.end(now === true),
      "record:undoEnd": ending.undo,
      "notice:open"() {
        notice = { mode: "read" };
      },
      "notice:close"() {
        notice = null;
      },
      "notice:confirm": confirm,
      "link:open": ({ to }) => (to === "privacy" ? context.openAddress(LINKS.privacy) : undefined),
      async "active:continue"(payload) {
        const answer = await recover("continue", payload);
        screen.view = "live";
        return answer;
      },
      "active:end": (payload) => recover("end", payload),
    },
    state: ({ me }) => ({ recordNotice: me && notice }),
    endingView: ending.view,
    beforeQuit: ending.keep,
    forget() {
      notice = null;
    },
  };
}
