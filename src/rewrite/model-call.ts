import type { Clock } from "../base/clock.ts";
import type { Summarizer } from "../minutes/index.ts";
import type { PiEnv } from "../platform/index.ts";
import { localRewriteAllowed } from "../shell/index.ts";
import type { ToneFixHooks } from "./controller.ts";
import { type EngineHosts, runEngine } from "./engines.ts";
import { type EngineAnswer, type FixMeta, noModel, type RunModel } from "./fix.ts";
import { buildSystem, profileBlock, type StyleProfile } from "./prompt.ts";
import type { ServerRewrite } from "./server-rewrite.ts";
import { ENGINES, type LoadedSettings, saveSettings } from "./settings.ts";
import { readInstruction, textOf, type WritingFiles } from "./writing-files.ts";

type ModelCallDeps = {
  files: WritingFiles;
  /** Read afresh at each call. */
  settings(): LoadedSettings;
  server: Pick<ServerRewrite, "takes" | "whyAway" | "notice" | "rewrite">;
  syncWriting(): Promise<unknown>;
  release: boolean;
  /** The person's own words for the tone, where the account has told them. */
  tone(): string;
  /** With the person's saved key, when there is one. */
  environment(): PiEnv;
  /** The language model of this computer. */
  local: Summarizer;
  hosts: EngineHosts;
  env: NodeJS.ProcessEnv;
  clock: Clock;
};

const CUT = "Replaced. Your style file is too long: its end was not used";

/** Who rewrites a draft: the maker's server, or, in the owner's own setup, the engine that was chosen. */
export function createModelCall(deps: ModelCallDeps) {
  const { files, server, release } = deps;
  /** The person's choice can't be read. In a release it isn't needed: there only the server rewrites. */
  const isUndecided = ({ isUnreadable }: LoadedSettings) => isUnreadable && !release;

  const run: RunModel = async (text, context) => {
    const settings = deps.settings();
    if (isUndecided(settings)) throw noModel("The writing settings can't be read.");
    if (server.takes(settings)) {
      await deps.syncWriting();
      return server.rewrite(text, context);
    }
    if (release && server.whyAway() === "signIn")
      throw Object.assign(new Error("signed out"), { why: "signed_out" });
    localRewriteAllowed(!release);
    return askEngine(text, settings, context.bundle);
  };

  async function askEngine(
    text: string,
    { engine, models }: LoadedSettings,
    bundle?: string,
  ): Promise<EngineAnswer> {
    const profile = profileBlock(textOf(files.style) ?? "");
    const model = engine === "local" ? "" : models[engine];
    const meta: FixMeta = { engine, model, cut: profile.cut };
    const system = buildSystem({
      instruction: readInstruction(files.instruction),
      style: styleOf(deps.tone(), profile),
      ...(bundle && { bundle }),
    });
    try {
      const { hosts, env, clock, local } = deps;
      const key = deps.environment().env.DEEPSEEK_API_KEY;
      return {
        text: await runEngine({ engine, model, system, text, key, local, hosts, env, clock }),
        ...meta,
      };
    } catch (error) {
      throw Object.assign(error instanceof Error ? error : noModel(), { meta });
    }
  }

  const note: ToneFixHooks["note"] = (kind, { cut }) => {
    const settings = deps.settings();
    if (settings.isUnreadable && !(release && kind === "work")) return "";
    if (kind === "done") {
      if (!cut || settings.noticedCut) return "";
      saveSettings(files.settings, { ...settings, noticedCut: true });
      return CUT;
    }
    if (server.takes(settings)) return server.notice();
    const { label, cloud } = ENGINES[settings.engine];
    if (release || !cloud || settings.noticedCloud) return "";
    saveSettings(files.settings, { ...settings, noticedCloud: true });
    return `Rewriting… Your draft and your style go to ${label}. Change it in the menu, Writing`;
  };

  return { run, note };
}

/** The tone that the person has set in the account, then the style file. */
export function styleOf(tone: string, { text }: Pick<StyleProfile, "text">): string {
  const own = tone.trim();
  if (!own) return text;
  return `How the writer wants to sound (their own words):\n${own}${text ? `\n\n${text}` : ""}`;
}
