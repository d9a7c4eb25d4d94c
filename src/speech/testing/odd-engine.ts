import { spawn } from "node:child_process";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { atomicWrite } from "../../base/atomic-write.ts";
import type { Clock } from "../../base/clock.ts";
import type { movedClock } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { whisperEngine } from "../whisper-engine.ts";

/** What the odd server does: end at its start, never be ready, die or hang at a piece, or answer by language. */
export type OddPart =
  | { exit: number }
  | { silent: true }
  | { dies: true }
  | { hangs: true }
  | { says: { auto: unknown; [language: string]: unknown } };

/** An answer as the speech server gives it. */
export const heard = (lang: string, p: number, ...texts: string[]) => ({
  language_probabilities: { [lang]: p },
  segments: texts.map((text, i) => ({ text: ` ${text}`, start: i * 2 })),
});

/** A whisper engine whose server does as it is told, and the lines it logs. */
export function oddEngine(t: { after(run: () => void): void }, clock: Clock, part: OddPart) {
  const model = join(tempFolder(t), "part.json");
  const events: string[] = [];
  const play = (next: OddPart) => atomicWrite(model, JSON.stringify(next));
  play(part);
  const bin = fileURLToPath(new URL("odd-server.mjs", import.meta.url));
  const engine = whisperEngine({
    paths: { bin, model, vad: "" },
    guardedSpawn: (command, args) => spawn(command, args.map(String), { stdio: "ignore" }),
    clock,
    log: ({ ev, why }) => events.push(why ? `${ev}: ${why}` : ev),
  });
  t.after(() => engine.stop());
  return { engine, events, play };
}

/** Starts the server; the clock that paces its probes is moved while the real process comes up. */
export async function started(
  engine: { ensure(): Promise<boolean> },
  clock: ReturnType<typeof movedClock>,
  stepMs = 250,
): Promise<boolean> {
  let result: boolean | undefined;
  engine.ensure().then((ready) => {
    result = ready;
  });
  while (result === undefined) {
    await new Promise((done) => setTimeout(done, 20));
    await clock.advance(stepMs);
  }
  return result;
}
