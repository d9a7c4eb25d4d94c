import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { EnginePaths } from "../../src/platform/index.ts";

/** How slow the server is, and what goes wrong. */
export type SlowSpeech = {
  /** Seconds for each second of sound: 1 on a computer that just keeps up. */
  perSecond?: number;
  loadSeconds?: number;
  /** What happens at the piece that holds this number: always, or so many times. */
  trouble?: { number: number; does: "die" | "hang" | "error"; times?: number }[];
  /** The language of its words where none is asked for. */
  language?: "en" | "ar";
};

/** What the server did, in its order: "heard" also where the piece held no number. */
type SlowSpeechEvent = { at: number } & (
  | { did: "load" }
  | { did: "heard" | "die" | "hang" | "error" | "left"; numbers: number[]; seconds: number }
);

/**
 * A speech server that takes its time: it reads one piece at a time, as the real one does, and hears the numbers of
 * `numbers.ts`. The application gets these paths, or finds them in its `QUORVEL_WHISPER_…` variables. Its settings may
 * change while it runs: they count from the next piece or start on.
 */
export function slowSpeech(folder: string, settings: SlowSpeech) {
  const file = join(folder, "slow-speech.json");
  const diary = `${file}.log`;
  const change = (next: SlowSpeech) => writeFileSync(file, JSON.stringify(next));
  change(settings);
  const program = fileURLToPath(new URL("slow-server.mjs", import.meta.url));
  // Any file will do for voice detection; for a missing one the application would look elsewhere.
  const paths: EnginePaths = { bin: program, model: file, vad: file };
  return {
    paths,
    change,
    happened: (): SlowSpeechEvent[] =>
      existsSync(diary)
        ? readFileSync(diary, "utf8")
            .trim()
            .split("\n")
            .map((line) => JSON.parse(line))
        : [],
  };
}
