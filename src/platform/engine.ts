import { existsSync, rmSync } from "node:fs";
import { attempt } from "../base/attempt.ts";
import { type Clock, systemClock, type Timer } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { freeBytes } from "../base/free-bytes.ts";
import type { LogEvent } from "../base/log.ts";
import type { Desktop } from "../desktop/index.ts";
import { createAssets, sizeOf } from "./download.ts";
import type { EngineStatus } from "./engine-status.ts";
import { startFailure, TEXT } from "./engine-text.ts";
import type { EnginePaths, Platform } from "./platform.ts";
import { type AssetManifest, configured, defaultManifest, entryOf, type Kind } from "./speech-package.ts";

/** What the engine needs, in the order in which it is fetched: the small file first. */
const NEED: readonly { kind: Kind; path: keyof EnginePaths }[] = [
  { kind: "vad", path: "vad" },
  { kind: "model", path: "model" },
  { kind: "whisper-server", path: "bin" },
];
/** The pauses before the next attempt; the last one repeats. */
const BACKOFF = [5_000, 30_000, 120_000, 600_000];
/** Kept free on top of what a download still needs. */
const MARGIN = 200 * 1024 * 1024;
const PROGRESS_MS = 1000;

type EngineDeps = {
  platform: Pick<Platform, "id" | "whisper" | "engineDir">;
  manifest?: AssetManifest;
  fetch: Desktop["fetch"];
  log?: LogEvent;
  onChange?: (status: EngineStatus) => void;
  clock?: Clock;
  diskFree?: (folder: string) => number | null;
  arch?: string;
};

type Missing = { kind: Kind; file: string; size: number; have: number };
type DownloadPlan = { todo: Missing[]; unfixable: Kind[] };
/** "retry": a later attempt is scheduled. */
type Outcome = "ready" | "missing" | "retry" | "stopped";

/**
 * Sees to it that this computer can transcribe: fetches what is missing, again and again until it is there, and
 * tells everyone who waits the moment it is. Its states are those of `EngineStatus`.
 */
export function createEngine(deps: EngineDeps) {
  const { platform, log = () => {}, clock = systemClock, diskFree = freeBytes } = deps;
  const manifest = deps.manifest ?? defaultManifest();
  const lookUp = { manifest, system: platform.id, arch: deps.arch ?? process.arch };
  const engineDir = platform.engineDir();
  const assets = createAssets({ ...lookUp, engineDir, log, clock, fetch: deps.fetch });

  let status: EngineStatus = { state: "idle", pct: 0, bytes: 0, total: 0, text: "" };
  let beforeBroken: EngineStatus | undefined;
  let shown = { pct: -1, at: 0 };
  let running: Promise<Outcome> | undefined;
  let retry: Timer | undefined;
  let stopped = false;
  let failures = 0;
  let checkedFiles = false;
  let waiting: (() => void)[] = [];

  function show(change: Partial<EngineStatus>) {
    const isProgress = status.state === "downloading" && (change.state ?? "downloading") === "downloading";
    status = { ...status, ...change };
    if (isProgress && status.pct === shown.pct && clock.now() - shown.at < PROGRESS_MS) return;
    shown = { pct: status.pct, at: clock.now() };
    attempt(() => deps.onChange?.({ ...status }));
  }

  function ready(): boolean {
    try {
      const { bin, model } = platform.whisper();
      return existsSync(bin) && existsSync(model);
    } catch {
      return false;
    }
  }

  function wake() {
    if (waiting.length === 0 || !ready()) return;
    const all = waiting;
    waiting = [];
    for (const run of all) attempt(run);
  }

  function plan(): DownloadPlan {
    const paths = platform.whisper();
    const todo: Missing[] = [];
    const unfixable: Kind[] = [];
    for (const { kind, path } of NEED) {
      const file = paths[path];
      if (existsSync(file)) continue;
      const entry = entryOf(kind, lookUp);
      // Only a file in the engine's folder can be downloaded, not one inside the application or at a developer's path.
      if (entry && configured(entry) && file === assets.pathOf(kind))
        todo.push({ kind, file, size: entry.size ?? 0, have: sizeOf(`${file}.part`) });
      else unfixable.push(kind);
    }
    return { todo, unfixable };
  }

  function finished(change: Partial<EngineStatus> = {}): Outcome {
    failures = 0;
    show({ ...change, state: "ready", pct: 100, text: TEXT.ready });
    return "ready";
  }

  async function pass(): Promise<Outcome> {
    const { todo, unfixable } = plan();
    if (todo.length === 0) {
      if (ready()) return finished();
      show({ state: "missing", missing: unfixable, text: TEXT.missing });
      log("engine.missing", { kinds: unfixable });
      return "missing";
    }

    const total = sum(todo.map(({ size }) => size));
    const held = new Map(todo.map(({ kind, have }) => [kind, have]));
    const progress = () => {
      const bytes = sum([...held.values()]);
      // 100 is kept for the moment when the last file is verified.
      const pct = total === 0 ? 0 : Math.min(99, Math.floor((bytes / total) * 100));
      return { bytes, total, pct, text: TEXT.downloading(pct) };
    };
    const { bytes } = progress();
    const need = total - bytes + MARGIN;
    const free = diskFree(engineDir);
    if (free !== null && free < need) {
      show({ state: "no-space", need, total, bytes, text: TEXT.noSpace(need) });
      log("engine.no_space", { need, free });
      return "retry";
    }

    show({ state: "downloading", ...progress() });
    log("engine.download_start", { kinds: todo.map(({ kind }) => kind), total, resumedFrom: bytes });
    let failed = false;
    for (const { kind, file, size } of todo) {
      if (stopped) return "stopped";
      const onProgress = (at: { bytes: number }) => {
        held.set(kind, at.bytes);
        // An engine reported broken meanwhile keeps its reason on screen.
        if (status.state === "downloading") show(progress());
      };
      const result = await assets.ensure(kind, { onProgress });
      if (result.ok) {
        held.set(kind, size);
        log("engine.downloaded", { kind, state: result.state });
        wake();
      } else {
        // The others are fetched all the same: the speech model alone lets meetings be transcribed.
        failed = true;
        held.set(kind, sizeOf(`${file}.part`));
        if (status.state === "downloading") show(progress());
        log("engine.download_failed", { kind, state: result.state });
      }
    }
    if (failed) return "retry";
    if (!ready()) return pass();
    return finished({ bytes: total });
  }

  function schedule() {
    const pause = BACKOFF[Math.min(failures, BACKOFF.length - 1)]!;
    failures++;
    if (status.state !== "no-space")
      show({ state: "retrying", retryIn: pause, text: TEXT.retrying(status.pct, pause) });
    retry = clock.setTimeout(() => void start(), pause);
  }

  async function run(): Promise<Outcome> {
    const outcome = await pass().catch((error: unknown): Outcome => {
      log("engine.error", { error: faultOf(error, 160) });
      return "retry";
    });
    running = undefined;
    if (outcome === "retry" && !stopped) schedule();
    wake();
    return outcome;
  }

  function start(): Promise<Outcome> {
    stopped = false;
    if (running) return running;
    clock.clearTimeout(retry);
    if (status.state === "idle") show({ state: "checking", text: TEXT.checking });
    running = run();
    return running;
  }

  /** A damaged file stops the engine at every start: deleted, the next download brings it back. */
  async function deleteDamagedFiles() {
    const paths = platform.whisper();
    let deleted = false;
    for (const { kind, path } of NEED) {
      const file = paths[path];
      if (file !== assets.pathOf(kind) || !existsSync(file)) continue;
      const { state } = await assets.status(kind);
      if (state !== "missing" && state !== "partial") continue;
      rmSync(file, { force: true });
      log("engine.damaged_file", { kind });
      deleted = true;
    }
    if (deleted && !stopped) await start();
  }

  return {
    start,
    ready,
    plan,
    status: (): EngineStatus => ({ ...status }),
    /** A running pass ends before its next file. */
    stop() {
      stopped = true;
      clock.clearTimeout(retry);
    },
    /** Runs `run` once, as soon as the engine can transcribe: at once when it already can. */
    whenReady(run: () => void) {
      waiting.push(run);
      wake();
    },
    /** The files are there, but the speech server does not start. */
    report(lastError: unknown) {
      const why = startFailure(lastError);
      const text = TEXT.broken(why);
      if (status.state === "broken" && status.text === text) return;
      if (status.state !== "broken") beforeBroken = status;
      log("engine.cannot_start", { why, error: String(lastError ?? "").slice(0, 160) });
      show({ state: "broken", text, why });
      if (checkedFiles) return;
      checkedFiles = true;
      deleteDamagedFiles().catch(() => {});
    },
    /** The speech server runs again. */
    clear() {
      if (status.state !== "broken") return;
      show({ ...(beforeBroken ?? { state: "ready", pct: 100, text: TEXT.ready }), why: undefined });
      beforeBroken = undefined;
      log("engine.started_again");
    },
  };
}

function sum(numbers: number[]): number {
  return numbers.reduce((all, one) => all + one, 0);
}

export type Engine = ReturnType<typeof createEngine>;
