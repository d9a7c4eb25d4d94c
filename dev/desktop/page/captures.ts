import type { AskHost } from "./host-bridge.ts";

/** Before a page in Chromium captures microphone or screen, asks the application whether it may. */
export function answerCaptures(ask: AskHost, silentComputer: boolean): void {
  // A page without a secure address has no devices at all.
  const devices = navigator.mediaDevices as MediaDevices | undefined;
  if (!devices) return;
  const openMicrophone = devices.getUserMedia.bind(devices);
  const captureScreen = devices.getDisplayMedia.bind(devices);

  async function allowed(permission: string): Promise<void> {
    const refusal = await ask("capture", permission);
    if (refusal) throw new DOMException(String(refusal), "NotAllowedError");
  }

  devices.getUserMedia = async (wanted) => {
    await allowed("media");
    return openMicrophone(wanted);
  };
  devices.getDisplayMedia = async (wanted) => {
    await allowed("display-capture");
    const captured = await captureScreen(wanted);
    if (silentComputer) for (const track of captured.getAudioTracks()) silence(captured, track);
    return captured;
  };
}

/** The browser plays the microphone's file as the computer's sound too; a speaker would be heard twice. */
function silence(captured: MediaStream, track: MediaStreamTrack): void {
  captured.removeTrack(track);
  track.stop();
  const silent = new AudioContext().createMediaStreamDestination().stream.getAudioTracks()[0];
  if (silent) captured.addTrack(silent);
}
