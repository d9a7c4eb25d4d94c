import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { isRecord } from "../base/is-record.ts";
import { askBridge } from "./dictation-bridge.ts";
import { COHERE_LANGS, type LanguageRules } from "./language-rules.ts";
import type { SpeechLog } from "./types.ts";

type OwnerToolsDeps = {
  rules: Pick<LanguageRules, "accepted" | "fixedLang" | "primaryLang">;
  env: NodeJS.ProcessEnv;
  home: string;
  log: SpeechLog;
  whisperCli?: string;
  detectMs?: number;
};

const BRIDGE_MS = 120_000;

/** The owner's own speech tools: whisper's detect-only pass, and OpenWhispr's bridge to Cohere. No release has them. */
export function createOwnerTools({
  rules,
  env,
  home,
  log,
  whisperCli = "/opt/homebrew/bin/whisper-cli",
  detectMs = 60_000,
}: OwnerToolsDeps) {
  /** The language of a WAV file; `model` is used when the small detect model is missing. */
  async function detectOnly(file: string, model: string): Promise<string> {
    const locked = rules.fixedLang();
    if (locked) return locked;
    const small = `${env.HOME}/.tarvenkit/models/ggml-base.bin`;
    const args = ["-m", existsSync(small) ? small : model, "-f", file, "-dl"];
    const said = await outputOf(whisperCli, args, detectMs);
    const verdict = said.match(/auto-detected language: (\w+) \(p = ([\d.]+)\)/);
    const raw = verdict?.[1];
    // Gulf Arabic is often labelled as another language, hence the primary one for all that is not accepted.
    const lang = raw && rules.accepted().includes(raw) ? raw : rules.primaryLang();
    log({ ev: "detect", raw, p: Number(verdict?.[2] ?? 0), lang });
    return lang;
  }

  /** The transcript of a WAV file from OpenWhispr's bridge; throws what the bridge says is wrong. */
  async function cohereLang(file: string, lang: string): Promise<{ lang: string; text: string }> {
    if (!COHERE_LANGS.includes(lang)) throw new Error(`language ${lang} not supported by Cohere`);
    const ask = async (more: { model?: string }) => {
      const { ok, text } = await askBridge(home, {
        method: "POST",
        path: "/v1/transcribe",
        body: { path: file, language: lang, ...more },
        signal: AbortSignal.timeout(BRIDGE_MS),
      });
      return { ok, ...readAnswer(text) };
    };
    let answer = await ask({});
    if (!answer.ok && answer.error.includes("No local transcription model is selected"))
      answer = await ask({ model: env.QUORVEL_STT_MODEL || "cohere-transcribe-03-2026" });
    if (!answer.ok) throw new Error(answer.error || "OpenWhispr bridge error");
    return { lang, text: answer.text.replace(/\s+/g, " ").trim() };
  }

  return { detectOnly, cohereLang };
}

/** The bridge says `data.text`, or `error.message`. */
function readAnswer(json: string): { text: string; error: string } {
  const answer: unknown = JSON.parse(json);
  const { data, error } = isRecord(answer) ? answer : {};
  const textOf = (part: unknown, field: string) => String((isRecord(part) && part[field]) || "");
  return { text: textOf(data, "text"), error: textOf(error, "message") };
}

/** What a program prints, on either stream, however it ends; one that hangs is ended. */
function outputOf(program: string, args: string[], timeout: number): Promise<string> {
  return new Promise((resolve) => {
    const limits = { timeout, killSignal: "SIGKILL", maxBuffer: 16 * 1024 * 1024 } as const;
    execFile(program, args, limits, (_failure, out, err) => resolve(out + err));
  });
}
