import { headerBytes, RATES } from "../adts-header.ts";
import type { TapChunk, TapStart } from "../page-answers.ts";
import type { Capture } from "./capture.ts";

const CODEC = "mp4a.40.2";
const BITS_PER_SECOND = 48_000;
const BEST_RATE = 48_000;
const MOST_WAITING_BYTES = 64 * 1024 * 1024;
const HEADER = 7;

/**
 * Encodes the whole-meeting recording from exactly the samples that the transcript is cut from, in the same order: nothing
 * during a pause, nothing that the End window holds back. Whatever fails here, the cutter gets its block.
 */
export function createWholeTap(capture: Capture) {
  let encoder: ReturnType<typeof createEncoder> | undefined;
  let started: TapStart | undefined;
  let waiting: Uint8Array[] = [];
  let bytes = 0;
  let err: string | undefined;

  const fail = (why: string) => {
    err ??= why;
  };

  function collect(frame: Uint8Array): void {
    waiting.push(frame);
    bytes += frame.length;
    if (bytes <= MOST_WAITING_BYTES) return;
    // Nobody has collected for hours; the page must not grow without end.
    waiting = [];
    bytes = 0;
    fail("overflow");
  }

  function drainTap(): TapChunk | undefined {
    if (!started) return undefined;
    let binary = "";
    for (const frame of waiting) binary += String.fromCharCode(...frame);
    waiting = [];
    bytes = 0;
    return { b64: btoa(binary), err };
  }

  return {
    take(samples: Float32Array): void {
      if (!encoder || err) return;
      try {
        encoder.take(samples);
      } catch {
        fail("tap");
      }
    },
    async startTap(): Promise<TapStart> {
      if (encoder && started) return started;
      const { seg } = capture;
      if (!seg) return { ok: false, code: "no_recorder" };
      if (typeof AudioEncoder !== "function" || typeof AudioData !== "function")
        return { ok: false, code: "no_encoder" };
      try {
        const config = await supportedConfig(seg.sr);
        if (!config) return { ok: false, code: "aac_unsupported" };
        encoder = createEncoder(config, seg.sr, collect, fail);
        started = { ok: true, rate: config.sampleRate, startSec: seg.clock };
        return started;
      } catch {
        return { ok: false, code: "tap_failed" };
      }
    },
    drainTap,
    /** Also what the encoder still holds. */
    async stopTap(): Promise<TapChunk | undefined> {
      const last = encoder;
      encoder = undefined;
      if (last && !err) await last.finish().catch(() => fail("flush"));
      return drainTap();
    },
  };
}

async function supportedConfig(inputRate: number): Promise<AudioEncoderConfig | undefined> {
  for (const sampleRate of [BEST_RATE, inputRate]) {
    if (sampleRate % inputRate !== 0 || !RATES.includes(sampleRate)) continue;
    const config = { codec: CODEC, sampleRate, numberOfChannels: 1, bitrate: BITS_PER_SECOND };
    const answer = await AudioEncoder.isConfigSupported(config).catch(() => undefined);
    if (answer?.supported) return config;
  }
  return undefined;
}

/** Each frame comes with its ADTS header; samples are drawn out to the encoder's rate on straight lines. */
function createEncoder(
  config: AudioEncoderConfig,
  inputRate: number,
  onFrame: (frame: Uint8Array) => void,
  onFailure: (why: string) => void,
) {
  const rate = config.sampleRate;
  const factor = rate / inputRate;
  const block = new Float32Array(Math.round(inputRate / 10));
  let [held, fed, last] = [0, 0, 0];

  const encoder = new AudioEncoder({
    error: () => onFailure("encoder"),
    output(chunk) {
      try {
        const payload = new Uint8Array(chunk.byteLength);
        chunk.copyTo(payload);
        const hasHeader = payload.length > HEADER && payload[0] === 0xff && (payload[1]! & 0xf6) === 0xf0;
        onFrame(
          hasHeader ? payload : Uint8Array.of(...headerBytes(rate, payload.length + HEADER), ...payload),
        );
      } catch {
        onFailure("emit");
      }
    },
  });
  encoder.configure(config);

  function encode(): void {
    const samples = new Float32Array(held * factor);
    for (let i = 0, at = 0; i < held; i++) {
      const given = block[i]!;
      const value = Math.abs(given) <= 4 ? given : 0;
      for (let step = 1; step <= factor; step++) samples[at++] = last + ((value - last) * step) / factor;
      last = value;
    }
    const data = new AudioData({
      format: "f32",
      sampleRate: rate,
      numberOfChannels: 1,
      numberOfFrames: samples.length,
      timestamp: Math.round((fed / rate) * 1e6),
      data: samples,
    });
    fed += samples.length;
    held = 0;
    encoder.encode(data);
    data.close();
  }

  return {
    take(samples: Float32Array): void {
      for (const sample of samples) {
        block[held++] = sample;
        if (held === block.length) encode();
      }
    },
    async finish(): Promise<void> {
      if (held > 0) encode();
      await encoder.flush();
      encoder.close();
    },
  };
}
