import { attempt } from "../base/attempt.ts";
import type { Clock, Timer } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import { joinRun } from "../base/join-run.ts";
import type { LogEvent } from "../base/log.ts";
import type { Fetch, HostSwitch } from "../client/index.ts";
import type { UpdateView } from "../ui/index.ts";
import { faultCode } from "./fault-code.ts";
import type { Installer } from "./install.ts";
import { MANIFEST_URL, type PlatformKey, parseManifest, type Release } from "./manifest.ts";
import { clear, download, makeRoom } from "./package.ts";
import { Refused, transfer } from "./transfer.ts";
import { cmpVersion, isNewer, parseVersion } from "./version.ts";

const FIRST_CHECK_MS = 20_000;
const CHECK_EVERY_MS = 4 * 60 * 60_000;
/** So that installed copies don't all ask at the same moment. */
const SPREAD_MS = 15 * 60_000;
const MANIFEST_MAX = 64 * 1024;
const FETCH_MS = 15_000;

export type UpdaterDeps = {
  /** The updater is for releases only. */
  enabled: boolean;
  currentVersion: string;
  /** Undefined where the maker has no package for this computer. */
  platformKey: PlatformKey | undefined;
  /** The folder of the downloads. */
  dir: string;
  manifestUrl?: string;
  fetch: Fetch;
  hostSwitch: Pick<HostSwitch, "wrap">;
  installer: Installer;
  /** Any meeting is recorded, transcribed or summarized: nothing is downloaded or installed then. */
  busy(): boolean;
  /** Ends the application, so that the installation can finish. */
  quit(): void;
  /** What the window shows has changed. */
  onChange(): void;
  log: LogEvent;
  clock: Clock;
  random?: () => number;
};

type Checked =
  | { ok: true; newer: true; version: string }
  | { ok: true; newer: false }
  | { ok: false; why: "off" | "bad_manifest" | "offline" };
type Applied = { ok: true } | { ok: false; error: string };

/**
 * The stages of an update:
 * - idle: nothing happens; a newer version may be known
 * - downloading, installing: the person has tapped Update
 * - busy: a meeting was in the way
 * - failed: the installed application is as it was
 */
type Stage =
  | { phase: "idle" | "installing" | "busy" }
  | { phase: "downloading"; progress: number }
  | { phase: "failed"; error: string };

export type Updater = ReturnType<typeof createUpdater>;

/** Keeps a release current: a card in the app window tells of a newer version, which is installed when the person says so. */
export function createUpdater(deps: UpdaterDeps) {
  const { currentVersion, platformKey, dir, clock, log, random = Math.random } = deps;
  const key = deps.enabled && parseVersion(currentVersion) && dir ? platformKey : undefined;
  const isBusy = () => attempt(deps.busy) !== false;
  let stage: Stage = { phase: "idle" };
  let found: Release | null = null;
  let required: { minVersion: string | null } | null = null;
  /** The person has put the found version off. */
  let isDismissed = false;
  let timer: Timer | undefined;

  function show(next: Stage = stage): void {
    stage = next;
    attempt(deps.onChange);
  }

  async function readManifest(): Promise<string> {
    const parts: Uint8Array[] = [];
    await transfer({
      fetch: deps.hostSwitch.wrap(deps.fetch),
      clock,
      address: deps.manifestUrl ?? MANIFEST_URL,
      limitMs: FETCH_MS,
      cap: MANIFEST_MAX,
      take: (chunk) => parts.push(chunk),
    });
    return Buffer.concat(parts).toString();
  }

  async function look(): Promise<Checked> {
    if (!key) return { ok: false, why: "off" };
    let text: string;
    try {
      text = await readManifest();
    } catch (failure) {
      log("update-check-failed", {
        code: faultCode(failure) ?? (failure instanceof Error ? failure.name : undefined),
      });
      return { ok: false, why: "offline" };
    }
    const release = parseManifest(text, key);
    if (!release) {
      log("update-manifest-bad");
      return { ok: false, why: "bad_manifest" };
    }
    const { version } = release;
    if (!isNewer(version, currentVersion)) {
      found = null;
      if (stage.phase === "idle") show();
      return { ok: true, newer: false };
    }
    const isAnother = version !== found?.version;
    found = release;
    if (isAnother) isDismissed = false;
    show(isAnother && stage.phase === "failed" ? { phase: "idle" } : stage);
    log("update-available", { version });
    return { ok: true, newer: true, version };
  }
  const check = joinRun(look);

  function postpone(fields?: { late: true }): Applied {
    log("update-refused-busy", fields);
    show({ phase: "busy" });
    return { ok: false, error: "busy" };
  }

  async function update(): Promise<Applied> {
    if (!key) return { ok: false, error: "off" };
    if (!found) await check();
    // A check that runs meanwhile may find yet another version.
    const target = found;
    if (!target) {
      show({ phase: "failed", error: "none" });
      return { ok: false, error: "none" };
    }
    if (isBusy()) return postpone();
    const { version, entry } = target;
    try {
      const file = await makeRoom(dir, key);
      show({ phase: "downloading", progress: 0 });
      await download({ ...deps, entry, file, onArrived: (total) => showProgress(total, entry.size) });
      if (isBusy()) throw new Refused("busy");
      show({ phase: "installing" });
      const result = await deps.installer.install({ file, dir, busy: isBusy });
      if (!result.ok) throw new Refused(result.code);
    } catch (failure) {
      await clear(dir);
      const error = faultCode(failure) ?? "failed";
      if (error === "busy") return postpone({ late: true });
      log("update-failed", { code: error });
      show({ phase: "failed", error });
      return { ok: false, error };
    }
    log("update-installing", { version });
    deps.quit();
    return { ok: true };
  }

  /** In steps of five: the card needs no more. */
  function showProgress(total: number, size: number | null): void {
    const progress = size ? Math.floor((total * 100) / size) : 0;
    const shown = stage.phase === "downloading" && stage.progress;
    if (progress % 5 === 0 && progress !== shown) show({ phase: "downloading", progress });
  }

  function checkIn(ms: number): void {
    const own = clock.setTimeout(async () => {
      await check();
      if (timer === own) checkIn(CHECK_EVERY_MS + Math.floor(random() * SPREAD_MS));
    }, ms);
    timer = own;
  }

  return {
    /** The first look comes soon, the others every few hours. Answers false where there are no updates. */
    start(): boolean {
      if (key && timer === undefined) {
        checkIn(FIRST_CHECK_MS);
        // If an update has just been installed, its package still lies there.
        void clear(dir);
      }
      return key !== undefined;
    },
    stop(): void {
      clock.clearTimeout(timer);
      timer = undefined;
    },
    check,
    /** Downloads, checks and installs the newer version: only for the person's own tap. */
    apply: joinRun(update),
    /** Puts the found version off until there is another one. A version that the server refuses can't be kept. */
    later(): boolean {
      if (!key || required) return false;
      isDismissed = true;
      show(stage.phase === "failed" || stage.phase === "busy" ? { phase: "idle" } : stage);
      return true;
    },
    /** The server no longer serves this version; `details` come with its answer. */
    markRequired(details?: unknown): boolean {
      if (!key) return false;
      const text = isRecord(details) ? String(details.minVersion ?? "").slice(0, 40) : "";
      const order = cmpVersion(currentVersion, text);
      if (order === 0 || order === 1) return false;
      const isFirst = required === null;
      // The server has decided, also where its minimum can't be read.
      required = { minVersion: order === null ? null : text };
      isDismissed = false;
      if (isFirst) log("update-required", { min: required.minVersion });
      show();
      if (!found) void check();
      return true;
    },
    view(): UpdateView | null {
      const { phase } = stage;
      if (!found && !required) return null;
      if (phase === "idle" && !required && isDismissed) return null;
      return {
        phase: phase === "idle" && found ? "available" : phase,
        required: required !== null,
        version: found?.version ?? required?.minVersion ?? null,
        notes: found?.notes ?? { en: [], ar: [] },
        canUpdate: found !== null,
        progress: stage.phase === "downloading" ? stage.progress : null,
        error: stage.phase === "failed" ? stage.error : null,
      };
    },
  };
}
