import type { ChildProcess } from "node:child_process";
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Field } from "../../../dev/companion/fields.ts";
import { codex, languageModel } from "../../../dev/language-model/program.ts";
import { type ServerRecord, serverRecord } from "../../account/index.ts";
import { createCompanionGuard } from "../../app/index.ts";
import { type Clock, systemClock } from "../../base/clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import type { Api } from "../../client/index.ts";
import type { MenuItem } from "../../desktop/index.ts";
import { recordedLog } from "../../diagnostics/testing/recorded-log.ts";
import { createPiEnv } from "../../platform/index.ts";
import { say } from "../../words/desktop.ts";
import type { Language } from "../../words/language.ts";
import { labels } from "../../words/tray.ts";
import { createRewrite, type RewriteDeps } from "../rewrite.ts";
import { inProcessCompanion } from "./in-process-companion.ts";

export type Given = {
  home?: string;
  lang?: Language;
  system?: "darwin" | "win32" | "linux";
  release?: boolean;
  packaged?: boolean;
  hasServer?: boolean;
  /** May come and go. */
  api?: Api | null;
  clock?: Clock;
  env?: NodeJS.ProcessEnv;
  companion?(): ChildProcess | null;
  cfg?: RewriteDeps["cfg"];
  server?: Parameters<typeof serverRecord>[0]["server"];
  hosts?: Partial<RewriteDeps["hosts"]>;
  /** The program of this computer's language model. */
  model?: RewriteDeps["model"]["program"];
};

/** The whole rewrite on somebody's computer, and everything that they see, hear and find there. */
export function aWriter(t: { after(run: () => void): void }, given: Given = {}) {
  const { home = tempFolder(t), lang = "en", system = "darwin", release = false } = given;
  const { clock = systemClock, companion = () => null, cfg = {}, env = { PATH: process.env.PATH } } = given;
  const dataDir = join(home, ".quorvel");
  mkdirSync(dataDir, { recursive: true });
  const { app: log, records } = recordedLog();
  /** The pill's lines, with how long each stays, and the sounds, in their order. */
  const seen: string[] = [];
  const clipboard = { text: "" };
  const opened: string[] = [];
  const messages: string[] = [];
  const kept = { server: given.server ?? {} };
  const record: ServerRecord = serverRecord(kept, () => {});
  const guard = createCompanionGuard({ log, clock });
  const piEnv = createPiEnv({ env, home: () => home, release: () => release, ownerFolder: home });
  const keyReads: number[] = [];
  let line = "";
  const rewrite = createRewrite({
    desktop: {
      app: { bringToFront() {} } as never,
      clipboard: {
        readText: async () => clipboard.text,
        async writeText(text) {
          clipboard.text = text;
        },
      },
      dialogs: {
        message: async ({ detail = "" }: { detail?: string }) => void messages.push(detail),
      } as never,
      files: { openPath: async (path: string) => void opened.push(path) } as never,
    },
    platform: {
      id: system,
      dataDir: () => dataDir,
      packaged: () => given.packaged ?? release,
      release: () => release,
      spawnShiftHelper: companion,
      cue: (kind) => void seen.push(`♪ ${kind}`),
    },
    env,
    clock,
    brand: { name: "Quorvane", display: "Kavo" },
    cfg,
    saveCfg() {},
    log,
    report: (event, fields) => void records.push({ lvl: "info", ev: event, fields: fields ?? {} }),
    guard,
    pill: {
      setView({ kind, label }) {
        line = `${kind}: ${label}`;
      },
      showOverlay() {},
      hideOverlay: (ms) => void seen.push(`${line} (${ms})`),
    },
    lang: () => lang,
    say: (sentence) => say(sentence, lang),
    api: () => given.api ?? null,
    hasServer: () => given.hasServer ?? Boolean(given.api),
    record,
    openSettings: () => void opened.push("settings"),
    rebuildTray() {},
    model: {
      program: given.model ?? languageModel(),
      environment() {
        keyReads.push(1);
        return piEnv();
      },
    },
    hosts: { codex: codex(), chatUrl: "http://127.0.0.1:9", ...given.hosts },
  });
  t.after(rewrite.stop);

  const menu = () => rewrite.menu(labels(lang));
  return {
    ...rewrite,
    home,
    seen,
    clipboard,
    opened,
    messages,
    records,
    record,
    guard,
    /** How often the person's saved key was looked for. */
    keyReads: () => keyReads.length,
    menuLabels: () => labelsOf(menu()),
    press(label: string): void {
      const item = flat(menu()).find((one) => "label" in one && one.label?.startsWith(label));
      if (!item || !("click" in item)) throw new Error(`The menu has no ${label}.`);
      item.click?.();
    },
    file: (name: string) => join(dataDir, name),
    read: (name: string) => readFileSync(join(dataDir, name), "utf8"),
    runs: () => records.filter(({ ev }) => ev === "tonefix.run").map(({ fields }) => fields),
  };
}

const flat = (items: MenuItem[]): MenuItem[] =>
  items.flatMap((item) => ("submenu" in item ? [item, ...flat(item.submenu)] : [item]));
const labelsOf = (items: MenuItem[]) =>
  flat(items).flatMap((item) => {
    if (!("label" in item) || !item.label) return [];
    return [`${"checked" in item && item.checked ? "✓ " : ""}${item.label}`];
  });

/** Somebody who types into a field and taps twice. */
export function aTypist(t: { after(run: () => void): void }, given: Given = {}) {
  const field: Field = { value: "", selectionStart: 0, selectionEnd: 0 };
  let companion: ReturnType<typeof inProcessCompanion>;
  given.companion = () => {
    companion = inProcessCompanion(systemClock, () => field);
    return companion.child;
  };
  const writer = aWriter(t, given);
  writer.start();
  return {
    ...writer,
    /** Answers what the field holds then, and what the log says. */
    async rewriteOf(text: string) {
      Object.assign(field, { value: text, selectionStart: 0, selectionEnd: 0 });
      const runs = writer.runs().length;
      companion.doubleTap();
      await until(() => writer.runs().length > runs, "the end of the rewrite");
      const { outcome, why, engine } = writer.runs().at(-1)!;
      return [field.value, outcome, why, engine].filter(Boolean).join(" | ");
    },
  };
}
