import { systemClock } from "../../base/clock.ts";
import { messageOf } from "../../base/error-message.ts";
import { isPassing, PATIENCE_MS, pauseBeforeTry } from "../retry-pauses.ts";
import type { Capture } from "./capture.ts";
import type { DeviceChanges } from "./device-changes.ts";
import { release } from "./microphone-watch.ts";

/**
 * The computer's own sound, in a call the voices of the others: asked for once the microphone records, connected
 * whenever it comes → ended, or played by another device → opened again, with growing pauses. A system that fails to
 * give it at first is asked a few times more, and again when a device has come or gone; one that refuses it isn't.
 * `onChange` hears why there is none, or "".
 */
export function createSystemSound(
  capture: Capture,
  devices: DeviceChanges,
  onChange: (whyMissing: string) => void,
) {
  let source: AudioNode | undefined;
  let isAsking = false;
  let wasHeard = false;
  let isRefused = false;
  /** The loudspeakers and headsets since the stream was opened, and the device changes that were looked into. */
  let known = "";
  let examined = 0;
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
    const answered = navigator.mediaDevices
      .getDisplayMedia({ video: true, audio: true })
      .then((stream) => connect(stream))
      .catch((refusal) => {
        if (refusal instanceof DOMException && refusal.name === "NotAllowedError") isRefused = true;
        return messageOf(refusal) || "refused";
      })
      .then((whyMissing) => {
        if (whyMissing && !capture.sys && capture.live) tell(whyMissing);
      });
    // At first somebody may still read the system's own question.
    const patience = wasHeard ? [new Promise((done) => setTimeout(done, PATIENCE_MS))] : [];
    await Promise.race([answered, ...patience]);
    isAsking = false;
    nextTryAt = systemClock.awake() + pauseBeforeTry(tries++);
  }

  /** Answers why it can't be heard, or "". */
  async function connect(stream: MediaStream): Promise<string> {
    for (const track of stream.getVideoTracks()) track.stop();
    const { ctx, node, live } = capture;
    // Where the system's sound is refused, macOS may leave a track that has already ended.
    if (stream.getAudioTracks().length > 0 && !isLive(stream)) isRefused = true;
    if (!isLive(stream) || !ctx || !node || !live) {
      release(stream);
      return "no audio track from the system";
    }
    for (const track of stream.getAudioTracks()) track.enabled = !capture.paused;
    const opened = ctx.createMediaStreamSource(new MediaStream(stream.getAudioTracks()));
    opened.connect(node, 0, 1);
    drop();
    source = opened;
    capture.sys = stream;
    tries = 0;
    wasHeard = true;
    tell("");
    // Not earlier: some systems make a device of their own for such a stream.
    known = await outputs();
    return "";
  }

  /** Sound that goes to another device now isn't in the stream any more. */
  async function isElsewhere(): Promise<boolean> {
    if (devices.count() === examined) return false;
    const upTo = devices.count();
    const moved = (await outputs()) !== known;
    if (!moved) examined = upTo;
    return moved;
  }

  function isNewDevice(): boolean {
    const before = examined;
    examined = devices.count();
    return examined !== before;
  }

  function drop(): void {
    source?.disconnect();
    release(capture.sys);
    capture.sys = undefined;
  }

  return {
    openSystemSound: ask,
    /** Called every second, as if by a person: the system may want to see one behind each request. */
    async keepSystemSound(): Promise<void> {
      if (!capture.live || capture.paused || (isRefused && !wasHeard)) return;
      if (capture.sys && !isLive(capture.sys)) {
        drop();
        tell("the system's sound has ended");
      }
      if (isAsking || systemClock.awake() < nextTryAt) return;
      if (capture.sys ? await isElsewhere() : wasHeard || isPassing(tries) || isNewDevice()) await ask();
    },
  };
}

const isLive = (stream: MediaStream | undefined): boolean =>
  stream?.getAudioTracks().some(({ readyState }) => readyState === "live") === true;

/** Which devices play sound. The chosen one is listed a second time, as the default. */
async function outputs(): Promise<string> {
  const all = await navigator.mediaDevices.enumerateDevices();
  return all
    .flatMap(({ kind, deviceId, groupId }) => (kind === "audiooutput" ? [deviceId, groupId] : []))
    .join();
}
