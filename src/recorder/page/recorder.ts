import { messageOf } from "../../base/error-message.ts";
import { Segmenter } from "../../speech/segmenter.ts";
import { api } from "../../ui/page/api.ts";
import { timeOf } from "../../words/safeguards.ts";
import type { RecorderGlobals } from "../page-globals.ts";
import { mixerModule } from "./mixer.ts";
import { drawBars, NO_BARS } from "./wave.ts";

/**
 * The one page that captures sound. It decides nothing: the main process begins and ends it, and reaches into it
 * by its globals, so everything here reads them anew each time.
 */
const page = globalThis as unknown as RecorderGlobals & {
  /** The one-second tick. */
  timer?: number;
  /** The latest levels, as the small wave shows them. */
  bars: number[];
  /** Nobody else holds these: the browser would clear them away while their context is suspended. */
  graph?: AudioNode[];
};
Object.assign(page, { idx: 0, started: 0, live: false, bars: NO_BARS, begin, finish, setSource });

const $ = (id: string) => document.getElementById(id)!;
const elapsedSeconds = () => (performance.now() - page.started) / 1000;
drawBars($("w") as HTMLCanvasElement, NO_BARS);
$("stop").addEventListener("click", () => api.meetingStopClick());

async function begin(): Promise<boolean> {
  try {
    page.mic = await navigator.mediaDevices.getUserMedia({
      audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    });
  } catch (refusal) {
    // A microphone that isn't there, or that another program holds, is no matter of permissions.
    const isBlocked = refusal instanceof DOMException && refusal.name === "NotAllowedError";
    api.meetingFailed(`Microphone ${isBlocked ? "blocked" : "unavailable"}: ${messageOf(refusal)}`);
    return false;
  }
  const sysError = await openSystemSound();

  const ctx = new AudioContext({ sampleRate: 16000 });
  page.ctx = ctx;
  await ctx.resume();
  await ctx.audioWorklet.addModule(mixerModule());
  const node = new AudioWorkletNode(ctx, "pcm", {
    numberOfInputs: 2,
    numberOfOutputs: 1,
    outputChannelCount: [1],
    channelCount: 1,
    channelCountMode: "explicit",
  });
  page.node = node;
  const microphone = ctx.createMediaStreamSource(page.mic);
  microphone.connect(node, 0, 0);
  const system = page.sys && ctx.createMediaStreamSource(new MediaStream(page.sys.getAudioTracks()));
  system?.connect(node, 0, 1);
  // The graph runs only towards the speakers; nothing of it may be heard there.
  const silent = new GainNode(ctx, { gain: 0 });
  node.connect(silent).connect(ctx.destination);
  page.graph = system ? [microphone, system, silent] : [microphone, silent];

  page.seg = new Segmenter({
    sr: ctx.sampleRate,
    minLen: 3,
    softLen: 6,
    maxLen: 12,
    onSegment: ({ pcm, t0, last }) =>
      api.meetingSegment(page.idx++, pcm && new Uint8Array(pcm.buffer), t0, last, elapsedSeconds()),
  });
  node.port.onmessage = ({ data }: MessageEvent<Float32Array>) => page.seg?.push(data);

  page.started = performance.now();
  page.live = true;
  $("pill").classList.remove("quiet");
  $("tag").textContent = whatIsHeard();
  $("tag").title = sysError;
  api.meetingCapture({ sys: page.sys !== undefined, sysError });
  page.timer = window.setInterval(tick, 1000);
  wave();
  return true;
}

/** Answers why there is no system sound, or "". A meeting records without it. */
async function openSystemSound(): Promise<string> {
  try {
    const stream = await navigator.mediaDevices.getDisplayMedia({ video: true, audio: true });
    for (const track of stream.getVideoTracks()) track.stop();
    // Where the system's sound is refused, macOS may leave a track that has already ended.
    if (!stream.getAudioTracks().some(({ readyState }) => readyState === "live"))
      return "no audio track from the system";
    page.sys = stream;
    return "";
  } catch (refusal) {
    return messageOf(refusal) || "refused";
  }
}

/** While a meeting is paused its context stands still, and so do clock and wave. */
const isPaused = () => page.ctx?.state === "suspended";

/** A gap this long between two ticks is no hiccup. */
const SLEPT_MS = 10_000;
/** How far the page's clock was ahead of its sound at the last tick. */
let ahead = Number.POSITIVE_INFINITY;

/** On some systems the page's clock goes on while the computer sleeps. Nothing was recorded in that time. */
function leaveOutSleep(): void {
  const before = ahead;
  ahead = performance.now() - (page.ctx?.currentTime ?? 0) * 1000;
  if (!isPaused() && ahead - before > SLEPT_MS) page.started += ahead - before;
}

const whatIsHeard = () => (isPaused() ? "paused" : page.sys ? "mic + system audio" : "mic only");

function tick(): void {
  leaveOutSleep();
  $("pill").classList.toggle("quiet", isPaused());
  $("tag").textContent = whatIsHeard();
  if (!isPaused()) $("t").textContent = timeOf(elapsedSeconds());
  api.meetingTick(elapsedSeconds());
}

function wave(): void {
  if (!page.live) return;
  page.bars = [...page.bars.slice(1), isPaused() ? 0 : Math.min(1, 6 * (page.seg?.level ?? 0))];
  drawBars($("w") as HTMLCanvasElement, page.bars);
  requestAnimationFrame(wave);
}

function finish(): void {
  if (!page.live) {
    // The main process closes the meeting with its last piece, so there must be one.
    api.meetingSegment(page.idx++, null, 0, true, 0);
    return;
  }
  page.live = false;
  clearInterval(page.timer);
  $("pill").classList.add("quiet");
  $("tag").textContent = "ending…";
  ($("stop") as HTMLButtonElement).disabled = true;
  drawBars($("w") as HTMLCanvasElement, NO_BARS);
  page.seg?.flush();
  for (const stream of [page.mic, page.sys]) for (const track of stream?.getTracks() ?? []) track.stop();
  page.ctx?.close().catch(() => {});
}

function setSource(label: string): void {
  $("src").textContent = label;
}
