import { systemClock } from "../../base/clock.ts";
import { messageOf } from "../../base/error-message.ts";
import { isPassing, PATIENCE_MS, pauseBeforeTry } from "../retry-pauses.ts";
import { askSystem } from "./ask-system.ts";
import { type Capture, drop, hear, isLive, release } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";

/**
 * The computer's own sound, in a call the voices of the others: asked for once the microphone records → heard → ended, or
 * played by another device → asked for again, with growing pauses. Where it fails at first it is asked for a few times more,
 * and again when a device has come or gone; where it is refused, it isn't.
 * `onChange` hears why there is none, or "".
 */
export function createSystemSound(
  capture: Capture,
  devices: DeviceChanges,
  onChange: (whyMissing: string) => void,
) {
  const haveDevicesChanged = devices.follow();
  /** Which devices play sound since the stream was opened, and whether others do by now: it would be silent. */
  let playing = "";
  let isOutdated = false;
  let wasHeard = false;
  let isRefused = false;
  let isAsking = false;
  let tries = 0;
  let nextTryAt = 0;
  /** Why there was none when that was last told, or "". */
  let told: string | undefined;

  function tell(whyMissing: string): void {
    if (whyMissing !== told) onChange(whyMissing);
    told = whyMissing;
  }

  async function open(): Promise<void> {
    isAsking = true;
    try {
      const asked = navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
      // Somebody may have to read the system's own question first: a late answer is heard, too.
      connect(await askSystem(asked, PATIENCE_MS, (late) => (capture.sys ? release(late) : connect(late))));
    } catch (refusal) {
      isRefused = !wasHeard && refusal instanceof DOMException && refusal.name === "NotAllowedError";
      missing(messageOf(refusal) || "refused");
    }
    isAsking = false;
    nextTryAt = systemClock.awake() + pauseBeforeTry(tries++);
  }

  function connect(stream: MediaStream): void {
    for (const track of stream.getVideoTracks()) track.stop();
    if (!isLive(stream) || !capture.live) {
      release(stream);
      missing("no audio track from the system");
      return;
    }
    hear(capture, "sys", stream);
    wasHeard = true;
    isRefused = false;
    isOutdated = false;
    tries = 0;
    tell("");
    // Not earlier: some systems make a device of their own for such a stream.
    void outputs().then((names) => {
      playing = names;
    });
  }

  function missing(why: string): void {
    if (!capture.sys && capture.live) tell(why);
  }

  return {
    openSystemSound: open,
    /** Called every second, as if by a person: the system may want to see one behind each request. */
    async keepSystemSound(): Promise<void> {
      if (!capture.live || capture.paused || isRefused) return;
      if (capture.sys && !isLive(capture.sys)) {
        drop(capture, "sys");
        tell("the system's sound has ended");
      }
      if (isAsking || systemClock.awake() < nextTryAt) return;
      if (haveDevicesChanged()) {
        tries = 0;
        isOutdated = (await outputs()) !== playing;
      }
      if (capture.sys ? isOutdated : wasHeard || isPassing(tries)) await open();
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
