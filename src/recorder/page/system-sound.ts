import { systemClock } from "../../base/clock.ts";
import { messageOf } from "../../base/error-message.ts";
import { isPassing, pauseBeforeTry } from "../retry-pauses.ts";
import { askSystem } from "./ask-system.ts";
import { type Capture, drop, hear, isLive, release } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";

/**
 * The computer's own sound, in a call the voices of the others: asked for once the microphone records, connected
 * whenever it comes → ended, or played by another device → opened again, with growing pauses. A system that fails to
 * give it at first, or to answer, is asked a few times more, and again when a device has come or gone; one that refuses
 * it isn't.
 * `onChange` hears why there is none, or "".
 */
export function createSystemSound(
  capture: Capture,
  devices: DeviceChanges,
  onChange: (whyMissing: string) => void,
) {
  let isAsking = false;
  let isRefused = false;
  /** The latest question, and the one whose answer was heard last: 0 before any was. */
  let asked = 0;
  let heard = 0;
  const lookIntoChanges = devices.follow();
  /** The loudspeakers and headsets since the stream was opened. */
  let known = "";
  /** A stream without what plays the sound now. */
  let left: MediaStream | undefined;
  let tries = 0;
  let nextTryAt = 0;

  /** Why there was none when that was last told, or "". */
  let told: string | undefined;

  function tell(whyMissing: string): void {
    if (whyMissing !== told) onChange(whyMissing);
    told = whyMissing;
  }

  async function ask(): Promise<void> {
    isAsking = true;
    const question = ++asked;
    // Somebody may have to read the system's own question first: a late answer is heard all the same.
    const answered = navigator.mediaDevices
      .getDisplayMedia({ video: true, audio: true })
      .then((stream) => connect(stream, question))
      .catch((refusal) => {
        if (refusal instanceof DOMException && refusal.name === "NotAllowedError") isRefused = true;
        return messageOf(refusal) || "refused";
      })
      .then((whyMissing) => {
        if (whyMissing && !capture.sys && capture.live) tell(whyMissing);
      });
    await askSystem(answered).catch(() => {});
    isAsking = false;
    nextTryAt = systemClock.awake() + pauseBeforeTry(tries++);
  }

  /** Answers why it can't be heard, or "". */
  async function connect(stream: MediaStream, question: number): Promise<string> {
    for (const track of stream.getVideoTracks()) track.stop();
    // A later question may have been answered first, with the sound of the device that plays now.
    if (!isLive(stream) || !capture.live || question < heard) {
      release(stream);
      return "no audio track from the system";
    }
    hear(capture, "sys", stream);
    heard = question;
    tries = 0;
    tell("");
    // Not earlier: some systems make a device of their own for such a stream.
    known = await outputs();
    return "";
  }

  return {
    openSystemSound: ask,
    /** Called every second, as if by a person: the system may want to see one behind each request. */
    async keepSystemSound(): Promise<void> {
      if (!capture.live || capture.paused || (isRefused && !heard)) return;
      if (capture.sys && !isLive(capture.sys)) {
        drop(capture, "sys");
        tell("the system's sound has ended");
      }
      if (isAsking || systemClock.awake() < nextTryAt) return;
      await lookIntoChanges(async () => {
        const { sys } = capture;
        if (sys) left = (await outputs()) === known ? undefined : sys;
        // What has come may give the sound, and fail once, too.
        else tries = 0;
      });
      if (capture.sys ? capture.sys === left : heard || isPassing(tries)) await ask();
    },
  };
}

/** Which devices play sound. The chosen one is listed a second time, as the default. */
async function outputs(): Promise<string> {
  const all = await navigator.mediaDevices.enumerateDevices();
  return all
    .flatMap(({ kind, deviceId, groupId }) => (kind === "audiooutput" ? [deviceId, groupId] : []))
    .join();
}
