import { systemClock } from "../../src/base/clock.ts";
import { type EnginePaths, platform } from "../../src/platform/index.ts";
import { parseWhisper } from "../../src/speech/parse-whisper.ts";
import { pieceForm, whisperEngine } from "../../src/speech/whisper-engine.ts";

/** Writes down what is said in a piece: 16-bit mono sound at 16 kHz. `t` counts seconds from its start. */
export type Hear = (
  pcm: Uint8Array,
  language: string,
) => Promise<{ lang: string; lines: { t: number; text: string }[] }>;

/** A speech server that runs already, by its address, or the program that is one. */
export type SpeechServer = string | EnginePaths;

export function createHearing(server: SpeechServer): { hear: Hear; stop(): void } {
  if (typeof server === "string") {
    const hear: Hear = async (pcm, language) => {
      const answer = await fetch(`${server}/inference`, { method: "POST", body: pieceForm(pcm, language) });
      return parseWhisper(await answer.json());
    };
    return { hear, stop: () => {} };
  }
  const engine = whisperEngine({
    paths: server,
    guardedSpawn: platform.guardedSpawn,
    clock: systemClock,
    log: () => {},
  });
  return {
    async hear(pcm, language) {
      if (!(await engine.ensure())) throw new Error(engine.lastError);
      return engine.call({ pcm }, { language });
    },
    stop: () => engine.stop(),
  };
}
