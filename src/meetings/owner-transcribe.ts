import { execFile } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { arabicShare } from "../base/arabic-share.ts";
import type { Clock } from "../base/clock.ts";
import { faultOf } from "../base/error-message.ts";
import { wavOf } from "../base/wav.ts";
import { within } from "../base/within.ts";
import {
  bridgeFile,
  type createOwnerTools,
  type LanguageRules,
  type SpeechLine,
  type SpeechPiece,
  type SpeechResult,
} from "../speech/index.ts";
import type { StoreLog } from "./options.ts";
import { type Span, speechSpans } from "./speech-spans.ts";

type OwnerTranscribeDeps = {
  env: NodeJS.ProcessEnv;
  home: string;
  release(): boolean;
  ffmpeg(): string | null;
  rules: Pick<LanguageRules, "getEngine">;
  tools: ReturnType<typeof createOwnerTools>;
  clock: Clock;
  log: StoreLog;
  /** Where the owner's command-line tools lie. */
  toolFolder?: string;
};

/** Languages that Gulf Arabic is taken for. */
const TAKEN_FOR_ARABIC = ["fa", "ur", "ps", "ku", "sd", "ug", "he"];

/**
 * The older path, for pieces that the resident engine did not take: one program start for each piece, with the
 * tools of the owner's own computer. A release refuses it.
 */
export function createOwnerTranscribe(deps: OwnerTranscribeDeps) {
  const { env, home, release, rules, tools, clock, log, toolFolder = "/opt/homebrew/bin" } = deps;
  const model = join(home, ".tarvenkit/models/ggml-large-v3-turbo.bin");
  const vad = join(home, ".tarvenkit/models/ggml-silero-v5.1.2.bin");
  const ffmpeg = () => deps.ffmpeg() ?? join(toolFolder, "ffmpeg");

  /** The owner's dictation application, with its Cohere model, can be asked. */
  const bridgeOn = () =>
    !release() &&
    env.QUORVEL_MEETING_ENGINE !== "whisper" &&
    rules.getEngine() !== "whisper" &&
    existsSync(bridgeFile(home));

  async function legacySeg(piece: SpeechPiece, { fast }: { fast: boolean }): Promise<SpeechResult> {
    if (release()) throw new Error("No fallback engine in a release");
    const seconds = piece.dur || 30;
    return withWav(piece, async (file) => {
      if (!fast && bridgeOn()) {
        try {
          const ms = Math.max(45_000, 4000 * seconds);
          return { ...(await within(clock, cohereSegment(file, seconds), ms, "cohere")), engine: "cohere" };
        } catch (error) {
          log({ ev: "meeting-seg", engine: "cohere-failed", error: faultOf(error, 160) });
        }
      }
      if (!existsSync(model)) throw new Error(`Whisper model missing: ${model}`);
      const ms = Math.max(30_000, 5000 * seconds);
      let heard = await whisper(file, "auto", ms);
      // After an unsure guess, or another language, the piece is read again as Arabic or English.
      if (!["ar", "en"].includes(heard.lang) || heard.p < 0.6) {
        const isArabic = TAKEN_FOR_ARABIC.includes(heard.lang) || arabicShare(heard.text) > 0.5;
        heard = await whisper(file, isArabic ? "ar" : "en", ms);
      }
      return { lang: heard.lang, lines: heard.lines, engine: "whisper-cli" };
    });
  }

  async function whisper(file: string, lang: string, ms: number) {
    const args = ["-m", model, "-f", file, "-l", lang, "-sns"];
    if (existsSync(vad)) args.push("--vad", "-vm", vad);
    const { out, said } = await run(join(toolFolder, "whisper-cli"), args, ms);
    const detected = said.match(/auto-detected language: (\w+) \(p = ([\d.]+)\)/);
    const lines = [...out.matchAll(/^\[(\d+):(\d+):(\d+)[.,]\d+ --> [^\]]*\](.*)$/gm)].map(
      ([, h, m, s, text]) => ({ t: Number(h) * 3600 + Number(m) * 60 + Number(s), text: text!.trim() }),
    );
    return {
      lang: detected?.[1] ?? lang,
      p: detected ? Number(detected[2]) : 1,
      lines,
      text: lines.map((line) => line.text).join(" "),
    };
  }

  /** Each stretch of speech in the language it is heard to be in. */
  async function cohereSegment(file: string, total: number): Promise<{ lang: string; lines: SpeechLine[] }> {
    const spans = await speechSpans(ffmpeg(), file, total);
    const folder = mkdtempSync(join(tmpdir(), "mseg-"));
    try {
      const parts: { file: string; from: number; lang: string }[] = [];
      const isWhole = spans.length === 1 && spans[0]!.from <= 0.2 && spans[0]!.to >= total - 0.3;
      for (const span of spans) {
        const part = isWhole ? file : await cutOut(file, span, join(folder, `${parts.length}.wav`));
        parts.push({ file: part, from: span.from, lang: await tools.detectOnly(part, model) });
      }
      // The application reloads its model at every change of language.
      const langs = [...new Set(parts.map((part) => part.lang))].sort(
        (a, b) => Number(b === "ar") - Number(a === "ar"),
      );
      const lines: SpeechLine[] = [];
      for (const lang of langs)
        for (const part of parts.filter((one) => one.lang === lang)) {
          const { text } = await tools.cohereLang(part.file, lang);
          if (text) lines.push({ t: Math.floor(part.from), text });
        }
      const count = (lang: string) => parts.filter((part) => part.lang === lang).length;
      const most = langs.reduce((best, lang) => (count(lang) > count(best) ? lang : best), langs[0] ?? "en");
      return { lang: most, lines: lines.sort((a, b) => a.t - b.t) };
    } finally {
      rmSync(folder, { recursive: true, force: true });
    }
  }

  async function cutOut(file: string, { from, to }: Span, part: string): Promise<string> {
    const args = ["-loglevel", "error", "-y", "-ss", `${from}`, "-i", file, "-t", `${to - from}`];
    await run(ffmpeg(), [...args, "-ar", "16000", "-ac", "1", part], 60_000);
    return part;
  }

  /** What the dictation application hears in a piece, in one language. */
  async function viaBridge(piece: SpeechPiece, lang: string): Promise<string> {
    return withWav(piece, async (file) => (await tools.cohereLang(file, lang)).text);
  }

  return { bridgeOn, legacySeg, viaBridge };
}

function run(program: string, args: string[], ms: number): Promise<{ out: string; said: string }> {
  return new Promise((resolve, reject) => {
    execFile(program, args, { timeout: ms, maxBuffer: 16 * 1024 * 1024 }, (failure, out, said) => {
      if (failure) reject(new Error((said || failure.message).slice(-300)));
      else resolve({ out, said });
    });
  });
}

async function withWav<T>(piece: SpeechPiece, work: (file: string) => Promise<T>): Promise<T> {
  if (piece.file && existsSync(piece.file)) return work(piece.file);
  const file = join(tmpdir(), `mseg-${randomUUID()}.wav`);
  writeFileSync(file, wavOf(piece.pcm));
  try {
    return await work(file);
  } finally {
    rmSync(file, { force: true });
  }
}
