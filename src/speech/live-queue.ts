import type { Clock } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import type { SpeechLog } from "./types.ts";

/** How a job came to run: after how long, in one pass only because it waited, or set aside for newer speech. */
export type JobTiming = { fast: boolean; wait: number; shed: boolean };

type LiveQueueOptions<Job> = {
  run: (job: Job, timing: JobTiming) => unknown;
  clock: Clock;
  log: SpeechLog;
};

type Entry<Job> = { job: Job; at: number; fast: boolean; shed: boolean; settled: () => void };

const AT_ONCE = 2;
const FAST_AFTER_MS = 8000;
const SHED_AFTER_MS = 25_000;

/**
 * Every piece of sound waits here for its text. Speech that is being said now comes first, in its order; what fell too
 * far behind moves to the catch-up lane, which runs while nothing new waits. No piece is ever dropped.
 */
export class LiveQueue<Job> {
  readonly stats = { done: 0, fast: 0, shed: 0, maxWait: 0 };
  readonly #run: LiveQueueOptions<Job>["run"];
  readonly #clock: Clock;
  readonly #log: SpeechLog;
  readonly #live: Entry<Job>[] = [];
  readonly #catchUp: Entry<Job>[] = [];
  #running = 0;

  constructor({ run, clock, log }: LiveQueueOptions<Job>) {
    this.#run = run;
    this.#clock = clock;
    this.#log = log;
  }

  /** Resolves once the job has run, however that ended; never fails. */
  push(job: Job, { catchUp = false } = {}): Promise<void> {
    return new Promise((settled) => {
      const entry = { job, at: this.#clock.now(), fast: false, shed: false, settled };
      (catchUp ? this.#catchUp : this.#live).push(entry);
      this.#startWork();
    });
  }

  size(): number {
    return this.#live.length + this.#catchUp.length + this.#running;
  }

  #startWork(): void {
    while (this.#running < AT_ONCE) {
      const now = this.#clock.now();
      const entry = this.#next(now);
      if (!entry) return;
      const wait = now - entry.at;
      if (!entry.shed) this.stats.maxWait = Math.max(this.stats.maxWait, wait);
      if (entry.fast) this.stats.fast++;
      this.#running++;
      setImmediate(() => this.#work(entry, wait));
    }
  }

  #next(now: number): Entry<Job> | undefined {
    while (this.#live.length > 1 && now - this.#live[0]!.at > SHED_AFTER_MS) {
      const late = this.#live.shift()!;
      late.shed = true;
      this.#catchUp.push(late);
      this.stats.shed++;
      this.#log({ ev: "live-shed", waited: now - late.at, waiting: this.#live.length });
    }
    const entry = this.#live.shift();
    if (!entry) return this.#catchUp.shift();
    entry.fast = now - entry.at > FAST_AFTER_MS;
    return entry;
  }

  async #work({ job, fast, shed, settled }: Entry<Job>, wait: number): Promise<void> {
    try {
      await this.#run(job, { fast, wait, shed });
    } catch (error) {
      this.#log({ ev: "live-job-failed", error: faultOf(error, 120) });
    }
    this.#running--;
    this.stats.done++;
    settled();
    this.#startWork();
  }
}
