import { isRecord } from "../base/is-record.ts";
import { headerBytes, RATES } from "./adts-stream.ts";
import type { RecorderGlobals, RunInPage } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";

export type TapStart =
  /** `rate` is the encoder's; `startSec` the cutter's clock at the first sample taken. */
  | { ok: true; rate: number; startSec: number }
  | { ok: false; code: "no_recorder" | "no_encoder" | "aac_unsupported" | "tap_failed" };

/** The frames that waited, as Base64; `err` is the tap's first failure. */
export type TapChunk = { b64: string; frames: number; err: string | null; done?: true };

const AAC = { codec: "mp4a.40.2", bitRate: 48_000, outRate: 48_000, waitingBytes: 64 * 1024 * 1024 };

/** The tap's state in the page. */
type Tap = {
  on: boolean;
  err: string | null;
  out: Uint8Array[];
  bytes: number;
  frames: number;
  info: TapStart;
  /** Encodes the block that is not full yet, and all that the encoder still holds. */
  finish(): Promise<void>;
  unhook(): void;
};
type TappedPage = RecorderGlobals & { __spk?: Tap };

/**
 * Encodes exactly the samples that the transcript is cut from, in the same order: nothing during a pause, nothing
 * that the End window holds back. Whatever fails here, the cutter gets its block.
 */
const START_JS = pageScript(
  async (aac, rates, header): Promise<TapStart> => {
    const page = globalThis as unknown as TappedPage;
    if (page.__spk?.on) return page.__spk.info;
    const { seg } = page;
    if (typeof seg?.push !== "function") return { ok: false, code: "no_recorder" };
    if (typeof AudioEncoder !== "function" || typeof AudioData !== "function")
      return { ok: false, code: "no_encoder" };
    try {
      const inputRate = Math.round(seg.sr) || 16_000;
      let config: AudioEncoderConfig | undefined;
      for (const sampleRate of [aac.outRate, inputRate]) {
        if (config || sampleRate % inputRate !== 0 || !rates.includes(sampleRate)) continue;
        const asked = { codec: aac.codec, sampleRate, numberOfChannels: 1, bitrate: aac.bitRate };
        const answer = await AudioEncoder.isConfigSupported(asked).catch(() => undefined);
        if (answer?.supported) config = asked;
      }
      if (!config) return { ok: false, code: "aac_unsupported" };

      const rate = config.sampleRate;
      const factor = rate / inputRate;
      const block = new Float32Array(Math.round(inputRate / 10));
      let [held, fed, last] = [0, 0, 0];
      const fail = (why: string) => {
        tap.err ??= why;
      };

      const encoder = new AudioEncoder({
        error: () => fail("encoder"),
        output(chunk) {
          try {
            const payload = new Uint8Array(chunk.byteLength);
            chunk.copyTo(payload);
            const hasHeader = payload.length > 7 && payload[0] === 0xff && (payload[1]! & 0xf6) === 0xf0;
            const head = hasHeader ? [] : header(rates.indexOf(rate), payload.length + 7);
            const frame = new Uint8Array(head.length + payload.length);
            frame.set(head);
            frame.set(payload, head.length);
            tap.out.push(frame);
            tap.bytes += frame.length;
            tap.frames++;
            if (tap.bytes <= aac.waitingBytes) return;
            // Nobody has collected for hours; the page must not grow without end.
            tap.out = [];
            tap.bytes = 0;
            fail("overflow");
          } catch {
            fail("emit");
          }
        },
      });
      encoder.configure(config);

      const encode = () => {
        const samples = new Float32Array(held * factor);
        for (let i = 0, at = 0; i < held; i++) {
          const given = block[i]!;
          const value = Math.abs(given) <= 4 ? given : 0;
          for (let step = 1; step <= factor; step++) samples[at++] = last + ((value - last) * step) / factor;
          last = value;
        }
        const timestamp = Math.round((fed / rate) * 1e6);
        const data = new AudioData({
          format: "f32",
          sampleRate: rate,
          numberOfChannels: 1,
          numberOfFrames: samples.length,
          timestamp,
          data: samples,
        });
        fed += samples.length;
        held = 0;
        encoder.encode(data);
        data.close();
      };

      const push = seg.push;
      const tap: Tap = {
        on: true,
        err: null,
        out: [],
        bytes: 0,
        frames: 0,
        info: { ok: true, rate, startSec: seg.clock },
        async finish() {
          if (held > 0) encode();
          await encoder.flush();
          encoder.close();
        },
        unhook() {
          seg.push = push;
        },
      };
      seg.push = function (samples) {
        try {
          if (tap.on && !tap.err)
            for (const sample of samples) {
              block[held++] = sample;
              if (held === block.length) encode();
            }
        } catch {
          fail("tap");
        }
        return push.call(this, samples);
      };
      page.__spk = tap;
      return tap.info;
    } catch {
      return { ok: false, code: "tap_failed" };
    }
  },
  AAC,
  RATES,
  headerBytes,
);

/** Hands over what waits in the page. The page gets this function's own text. */
function drain(): TapChunk | undefined {
  const tap = (globalThis as unknown as TappedPage).__spk;
  if (!tap) return undefined;
  const waiting = tap.out;
  tap.out = [];
  tap.bytes = 0;
  let binary = "";
  for (const frame of waiting) binary += String.fromCharCode(...frame);
  return { b64: btoa(binary), frames: tap.frames, err: tap.err };
}

const DRAIN_JS = pageScript(drain);

const STOP_JS = pageScript(async (collect): Promise<TapChunk | undefined> => {
  const tap = (globalThis as unknown as TappedPage).__spk;
  if (!tap) return undefined;
  if (tap.on) {
    tap.on = false;
    tap.unhook();
    if (!tap.err)
      try {
        await tap.finish();
      } catch {
        tap.err ??= "flush";
      }
  }
  return { ...collect()!, done: true };
}, drain);

/** Frames whose answer came too late would be missing from the file, and all later ones would move forward. */
const PATIENCE_MS = 60_000;

/** The whole-meeting recorder's way into the recorder page. */
export function pillTap(run: RunInPage) {
  const chunk = async (script: string): Promise<TapChunk | undefined> => {
    const answer = await run(script, PATIENCE_MS);
    return isRecord(answer) ? (answer as TapChunk) : undefined;
  };
  return {
    async start(): Promise<TapStart> {
      const answer = await run(START_JS);
      return isRecord(answer) ? (answer as TapStart) : { ok: false, code: "no_recorder" };
    },
    drain: () => chunk(DRAIN_JS),
    stop: () => chunk(STOP_JS),
  };
}
