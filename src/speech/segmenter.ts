/** What the cutter hands on: a stretch of speech, or with `last` the end of the stream, with or without sound. */
export type Utterance = {
  /** Where it begins, in seconds on the cutter's clock. */
  t0: number;
  /** 16-bit mono samples; null when the stream ended and nothing worth sending was held. */
  pcm: Int16Array<ArrayBuffer> | null;
  last: boolean;
};

export type SegmenterOptions = {
  /** Samples per second. */
  sr?: number;
  /** Seconds held before a full pause may cut, and how long a full pause is. */
  minLen?: number;
  cutSil?: number;
  /** Seconds held after which a shorter pause cuts too (0: never), and how long that one is. */
  softLen?: number;
  softSil?: number;
  /** Seconds held at which someone who never pauses is cut all the same, and how far back to look for a quiet point. */
  maxLen?: number;
  look?: number;
  onSegment?: (utterance: Utterance) => void;
};

type Block = { samples: Float32Array; rms: number; voiced: boolean };

const PRE_ROLL_SECONDS = 0.4;
const LEAST_VOICE_SECONDS = 0.4;
/** The loud part of the shortest word; a click of the mouse has less. */
const LEAST_WORD_SECONDS = 0.04;
const LEAST_THRESHOLD = 0.01;

/**
 * Cuts a live stream into utterances at natural pauses, so that each gets its own language and its text stands
 * on the screen seconds after it was said. Runs in the recorder page.
 */
export class Segmenter {
  readonly sr: number;
  /** Loudness of the last block. */
  level: number | undefined;
  /** Seconds of sound pushed so far; a continued meeting sets it forward, together with `t0`. */
  clock = 0;
  /** Where on the clock the held sound begins. */
  t0 = 0;

  readonly #minLen: number;
  readonly #cutSil: number;
  readonly #softLen: number;
  readonly #softSil: number;
  readonly #maxLen: number;
  readonly #look: number;
  readonly #onSegment: (utterance: Utterance) => void;

  #blocks: Block[] = [];
  #held = 0;
  #voiced = 0;
  #lastVoice = 0;
  #hasVoice = false;
  /** What is held goes on from an utterance cut in mid-speech, so even one short word of it is speech. */
  #runsOn = false;
  /**
   * So much at the front holds a word alone between pauses, a "No.", or just a knock. It waits there for the next
   * utterance, with the silence between them, so that the words of both keep their time.
   */
  #aside = 0;
  #asideVoice = 0;
  readonly #isVoiceInMix = createVoiceSense();
  readonly #isVoiceInMicrophone = createVoiceSense();

  constructor(options: SegmenterOptions = {}) {
    this.sr = options.sr || 16000;
    this.#minLen = options.minLen || 3;
    this.#cutSil = options.cutSil || 0.6;
    this.#softLen = options.softLen || 0;
    this.#softSil = options.softSil || 0.4;
    this.#maxLen = options.maxLen || 20;
    this.#look = Math.min(options.look ?? 4, this.#maxLen / 2);
    this.#onSegment = options.onSegment ?? (() => {});
  }

  /** `microphone`: its own loudness in a mix, where a voice may be softer than the hum of a call. */
  push(samples: Float32Array, microphone = 0): void {
    const block = this.#measure(samples, microphone);
    this.#blocks.push(block);
    this.#held += block.samples.length;
    this.clock += block.samples.length / this.sr;
    this.level = block.rms;
    if (block.voiced) {
      this.#hasVoice = true;
      this.#lastVoice = this.#held;
      this.#voiced += block.samples.length;
    }
    if (!this.#hasVoice) this.#passSilence();
    else if (this.#isAtPause()) this.#cut();
    else if (this.#own() >= this.#maxLen) this.#cutAtQuietPoint();
  }

  /** The stream stands still for a while: what was said so far goes out now. */
  handOver(): void {
    this.#cut({ all: true });
  }

  /** Ends the stream: one last utterance, with sound or without. */
  flush(): void {
    this.#cut({ all: true, last: true });
  }

  /** Seconds held of the utterance that is being said. */
  #own(): number {
    return (this.#held - this.#aside) / this.sr;
  }

  #measure(samples: Float32Array, microphone: number): Block {
    let sum = 0;
    for (let i = 0; i < samples.length; i++) sum += samples[i]! * samples[i]!;
    let rms = Math.sqrt(sum / (samples.length || 1));
    if (!Number.isFinite(rms)) {
      // One such value in the noise floor would make every later block silent.
      samples = new Float32Array(samples.length);
      rms = 0;
    }
    const [inMix, inMicrophone] = [this.#isVoiceInMix(rms), this.#isVoiceInMicrophone(microphone)];
    return { samples, rms, voiced: inMix || inMicrophone };
  }

  #passSilence(): void {
    const keep = PRE_ROLL_SECONDS * this.sr;
    if (this.#aside > 0) {
      this.#aside = Math.max(this.#aside, this.#held - keep);
      if (this.#aside / this.sr < this.#maxLen) return;
      const rest = this.#splitAfter(this.#asideVoice + keep);
      this.#cut({ all: true });
      this.#blocks = rest;
      this.#held = lengthOf(rest);
      this.t0 -= this.#held / this.sr;
    }
    while (this.#blocks.length > 1 && this.#held - this.#blocks[0]!.samples.length >= keep) {
      const { length } = this.#blocks.shift()!.samples;
      this.#held -= length;
      this.t0 += length / this.sr;
    }
  }

  #isAtPause(): boolean {
    const held = this.#own();
    const silence = (this.#held - this.#lastVoice) / this.sr;
    return (
      (silence >= this.#cutSil && held >= this.#minLen) ||
      (this.#softLen > 0 && held >= this.#softLen && silence >= this.#softSil) ||
      (silence >= 2 && held >= 1)
    );
  }

  /** Someone talks on and on: cut where the voice is lowest, and keep what follows as the next utterance's start. */
  #cutAtQuietPoint(): void {
    const quiet = this.#look > 0 ? this.#quietPoint() : this.#blocks.length - 1;
    const tail = this.#blocks.splice(quiet + 1);
    if (tail.length === 0) {
      this.#cut();
      return;
    }
    this.#held = lengthOf(this.#blocks);
    this.#cut({ forced: true });

    this.#blocks = tail;
    for (const { samples, voiced } of tail) {
      this.#held += samples.length;
      if (!voiced) continue;
      this.#voiced += samples.length;
      this.#lastVoice = this.#held;
    }
    this.t0 = this.clock - this.#held / this.sr;
    this.#hasVoice = true;
    this.#runsOn = true;
  }

  #quietPoint(): number {
    const blocks = this.#blocks;
    const newest = blocks.length - 1;
    const half = Math.max(1, Math.round((0.05 * this.sr) / (this.#held / blocks.length)));
    let start = blocks.length;
    for (let seen = 0; start > 1 && seen < this.#look * this.sr; ) seen += blocks[--start]!.samples.length;

    let quiet = newest;
    let lowest = Number.POSITIVE_INFINITY;
    for (let i = Math.max(start, half); i <= newest; i++) {
      const end = Math.min(i + half, newest);
      let sum = 0;
      for (let j = i - half; j <= end; j++) sum += blocks[j]!.rms;
      const energy = sum / (end - i + half + 1);
      if (energy < lowest) {
        lowest = energy;
        quiet = i;
      }
    }
    return quiet;
  }

  /** `all`: also what holds too little voice to be worth a call of its own. */
  #cut({ forced = false, all = false, last = false } = {}): void {
    const least = this.#runsOn ? 1 : LEAST_VOICE_SECONDS * this.sr;
    const isSpeech = this.#hasVoice && (forced || this.#voiced >= least);
    if (!isSpeech && this.#hasVoice && this.#voiced >= LEAST_WORD_SECONDS * this.sr) {
      this.#asideVoice = this.#lastVoice;
      this.#aside = this.#held;
    }
    // A single word waits for what is said next.
    if (!isSpeech && !all && this.#asideVoice > 0) {
      this.#voiced = 0;
      this.#hasVoice = this.#runsOn = false;
      return;
    }
    // A word that waited in vain takes no more silence along than it has in front.
    if (!isSpeech) this.#splitAfter(this.#asideVoice + PRE_ROLL_SECONDS * this.sr);
    const isSent = isSpeech || this.#asideVoice > 0;
    const utterance = { t0: this.t0, pcm: isSent ? toPcm(this.#blocks, this.#held) : null, last };
    this.#blocks = [];
    this.#held = this.#voiced = this.#lastVoice = this.#aside = this.#asideVoice = 0;
    this.#hasVoice = this.#runsOn = false;
    this.t0 = this.clock;
    if (isSent || last) this.#onSegment(utterance);
  }

  /** Holds only so many samples on; answers the blocks behind them. */
  #splitAfter(samples: number): Block[] {
    let count = this.#blocks.length;
    while (count > 1 && this.#held - this.#blocks[count - 1]!.samples.length >= samples)
      this.#held -= this.#blocks[--count]!.samples.length;
    return this.#blocks.splice(count);
  }
}

/** Learns how loud one source is while nobody speaks, and tells what stands out of that. */
function createVoiceSense(): (level: number) => boolean {
  let floor = 0.004;
  return (level) => {
    if (level >= Math.max(LEAST_THRESHOLD, 3 * floor)) return true;
    floor = 0.99 * floor + 0.01 * level;
    return false;
  };
}

function lengthOf(blocks: Block[]): number {
  return blocks.reduce((sum, { samples }) => sum + samples.length, 0);
}

function toPcm(blocks: Block[], length: number): Int16Array<ArrayBuffer> {
  const pcm = new Int16Array(length);
  let at = 0;
  for (const { samples } of blocks)
    for (let i = 0; i < samples.length; i++) pcm[at++] = Math.max(-1, Math.min(1, samples[i]!)) * 32767;
  return pcm;
}
