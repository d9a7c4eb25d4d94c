import type { Timer } from "../base/clock.ts";
import { createHearing, type HearingDeps } from "./hear-piece.ts";
import { CLIP_BYTES } from "./sample-clip.ts";
import type { SpeechHooks } from "./speech-hooks.ts";
import type { ServerPlan, SpeechPiece, SpeechResult } from "./types.ts";
import type { WhisperEngine } from "./whisper-engine.ts";

export type LiveSttOptions = Omit<HearingDeps, "diagHook" | "heardSpeech"> & {
  hooks: SpeechHooks;
  /** Sound that keeps the engine warm until a meeting has speech of its own. */
  clip?: Uint8Array;
};

const TICK_MS = 20_000;
const IDLE_MS = 60_000;
const LINGER_MS = 120_000;

/**
 * Turns pieces into timed lines, on the maker's server or on this computer, and keeps the local engine loaded
 * while a meeting holds it and for a while after.
 */
export class LiveStt {
  /** The resident engine; none where every piece takes the older path. */
  readonly whisper: WhisperEngine | undefined;
  readonly #options: LiveSttOptions;
  readonly #hear: ReturnType<typeof createHearing>;
  /** Meetings that hold the engine. */
  #users = 0;
  /** Calls under way. */
  #busy = 0;
  #clip: Uint8Array | undefined;
  #tick: Timer | undefined;
  #stopTimer: Timer | undefined;

  constructor(options: LiveSttOptions) {
    this.#options = options;
    this.whisper = options.whisper;
    this.#clip = options.clip;
    this.#hear = createHearing({
      ...options,
      diagHook: options.hooks.diagHook,
      heardSpeech: ({ pcm }) => {
        this.#clip = Uint8Array.from(pcm.subarray(0, CLIP_BYTES));
      },
    });
  }

  /** A meeting needs the engine; it loads while people say hello. */
  hold(): Promise<boolean> {
    this.#users++;
    return this.warm();
  }

  /** A meeting has ended. Another often follows, or its minutes are made again, so the engine stays a while. */
  release(): void {
    this.#users = Math.max(0, this.#users - 1);
    if (this.#users === 0) this.#stopLater();
  }

  /** True when the engine is ready, false when it cannot start now. Never fails. */
  async warm(): Promise<boolean> {
    const { clock } = this.#options;
    clock.clearTimeout(this.#stopTimer);
    if (!this.whisper?.installed()) return false;
    this.#tick ??= clock.setInterval(() => void this.#keepWarm(), TICK_MS);
    return this.whisper.ensure();
  }

  stop(): void {
    const { clock } = this.#options;
    clock.clearTimeout(this.#stopTimer);
    clock.clearInterval(this.#tick);
    this.#tick = undefined;
    this.whisper?.stop();
  }

  whisperOk(): boolean {
    return this.whisper?.installed() ?? false;
  }

  localReady(): boolean {
    return this.whisperOk() && this.whisper!.ready();
  }

  /** Fails only when no engine answered. */
  async transcribe(piece: SpeechPiece, { fast = false } = {}): Promise<SpeechResult> {
    this.#busy++;
    try {
      const plan = await this.#planFor(piece, fast);
      const byServer = plan?.first ? await send(plan) : undefined;
      if (byServer) return byServer;
      let result: SpeechResult;
      try {
        result = await this.#hear(piece, { fast });
      } catch (error) {
        const instead = plan && !plan.first ? await send(plan) : undefined;
        if (instead) return instead;
        throw error;
      }
      try {
        plan?.owe?.();
      } catch {
        // the text is here; a later upload is the lesser matter
      }
      return result;
    } finally {
      this.#busy--;
    }
  }

  /** While no engine runs here, the maker's server may still read the piece; undefined when it doesn't. */
  async byServer(piece: SpeechPiece, { fast = false } = {}): Promise<SpeechResult | undefined> {
    const plan = await this.#planFor(piece, fast);
    return plan && send(plan);
  }

  async #planFor(piece: SpeechPiece, fast: boolean): Promise<ServerPlan | undefined> {
    const { hooks, languages } = this.#options;
    try {
      const now = { fast, localReady: this.localReady(), fixed: languages.fixedLang() };
      return await hooks.serverHook()?.plan(piece, now);
    } catch {
      return undefined;
    }
  }

  #stopLater(): void {
    const { clock } = this.#options;
    clock.clearTimeout(this.#stopTimer);
    this.#stopTimer = clock.setTimeout(() => {
      if (this.#users > 0) return;
      if (this.#busy > 0) this.#stopLater();
      else this.stop();
    }, LINGER_MS);
  }

  /** The speech server lets go of its model after a long idle, and the next call is slow; a short clip prevents it. */
  async #keepWarm(): Promise<void> {
    const { clock, log } = this.#options;
    if (this.#users === 0 || !this.whisper?.installed()) return;
    if (!this.whisper.ready()) return void this.whisper.ensure();
    if (this.#busy > 0 || !this.#clip || clock.awake() - this.whisper.lastUse < IDLE_MS) return;
    this.#busy++;
    try {
      await this.whisper.call({ pcm: this.#clip });
      log({ ev: "live-keepalive" });
    } catch {
      // the engine has replaced itself
    } finally {
      this.#busy--;
    }
  }
}

async function send(plan: ServerPlan): Promise<SpeechResult | undefined> {
  try {
    return await plan.send?.();
  } catch {
    return undefined;
  }
}
