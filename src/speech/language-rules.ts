import { readFileSync } from "node:fs";
import { join } from "node:path";

/** The languages that Cohere Transcribe can do, the second engine, which no release has. */
export const COHERE_LANGS = "en fr de it es pt el nl pl zh ja ko vi ar".split(" ");

export type LanguageRules = ReturnType<typeof createLanguageRules>;

type Engine = "cohere" | "whisper";

/** Which languages meetings accept, the lock on one of them, and the choice between two engines. */
export function createLanguageRules({ env, home }: { env: NodeJS.ProcessEnv; home: string }) {
  const listed = (env.QUORVEL_STT_LANGS ?? "").split(",").map((lang) => lang.trim());
  const accepted = listed.some(Boolean) ? listed.filter(Boolean) : ["ar", "en"];
  const lockOfRun = env.QUORVEL_STT_LANG || undefined;
  let lock = lockOfRun;
  let engine: Engine = env.QUORVEL_STT_ENGINE === "whisper" ? "whisper" : "cohere";

  return {
    accepted: (): readonly string[] => accepted,
    /** The accepted languages that both engines can do, in the accepted order. */
    liveLangs: (): readonly string[] => accepted.filter((lang) => COHERE_LANGS.includes(lang)),
    /** The language to take when nothing tells: the one the owner dictates in, else the first accepted. */
    primaryLang(): string {
      const dictated = dictationLanguage(home);
      return dictated && accepted.includes(dictated) ? dictated : accepted[0]!;
    },
    fixedLang: () => lock,
    /** "en" and "ar" lock the language; anything else leaves it to what is heard. */
    setLang(lang: string | undefined) {
      lock = lang === "en" || lang === "ar" ? lang : lockOfRun;
    },
    getEngine: () => engine,
    setEngine(wanted: string | undefined) {
      engine = wanted === "whisper" ? "whisper" : "cohere";
    },
  };
}

function dictationLanguage(home: string): string | undefined {
  try {
    const settings = readFileSync(join(home, "Library/Application Support/open-whispr/.env"), "utf8");
    return settings.match(/^DICTATION_LANGUAGE=(\w+)/m)?.[1];
  } catch {
    return undefined; // OpenWhispr is not on this computer
  }
}
