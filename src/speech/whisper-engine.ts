import type { ChildProcess } from "node:child_process";
import { existsSync } from "node:fs";
import { attempt } from "../base/attempt.ts";
import type { Clock } from "../base/clock.ts";
import { wavOf } from "../base/wav.ts";
import { NoAnswer, within } from "../base/within.ts";
import type { EnginePaths } from "../platform/index.ts";
import { parseWhisper } from "./parse-whisper.ts";
import { Resident } from "./resident.ts";
import type { SpeechLog, SpeechPiece, WhisperAnswer } from "./types.ts";

type WhisperEngineDeps = {
  paths: EnginePaths;
  /** Starts a child that ends with this application. */
  guardedSpawn: (command: string, args: readonly (string | number)[]) => ChildProcess;
  clock: Clock;
  log: SpeechLog;
};

export type WhisperEngine = Resident & {
  /** The program and its model are on this computer. */
  installed(): boolean;
  /** Fails with `NoAnswer` when the server hung or went away, otherwise with what it said was wrong. */
  call(piece: Pick<SpeechPiece, "pcm">, options?: { language?: string; ms?: number }): Promise<WhisperAnswer>;
};

const PROBE_MS = 1500;

/** The speech server on the loopback address, kept loaded between the pieces. */
export function whisperEngine({ paths, guardedSpawn, clock, log }: WhisperEngineDeps): WhisperEngine {
  const resident = new Resident({
    name: "whisper",
    clock,
    log,
    launch: (port) => guardedSpawn(paths.bin, commandLine(paths, port)),
    probe: async (port) => {
      const { ok } = await ask(port, "/", PROBE_MS);
      if (!ok) throw new Error("not ready");
    },
  });

  /** A connection of its own for each request: the server closes idle ones, and one that closes in mid-call looks
   * like a server that died. */
  async function ask(port: number, path: string, ms: number, body?: FormData) {
    const given = new AbortController();
    const exchange = fetch(`http://127.0.0.1:${port}${path}`, {
      ...(body && { method: "POST", body }),
      headers: { connection: "close" },
      signal: given.signal,
    }).then(async (answer) => ({ ok: answer.ok, text: await answer.text() }));
    try {
      return await within(clock, exchange, ms, "whisper");
    } finally {
      given.abort(); // the server stops working on a piece that nobody waits for
    }
  }

  async function call(
    { pcm }: Pick<SpeechPiece, "pcm">,
    { language = "auto", ms = 8000 } = {},
  ): Promise<WhisperAnswer> {
    const { generation } = resident;
    let text: string;
    try {
      ({ text } = await ask(resident.port, "/inference", ms, pieceForm(pcm, language)));
    } catch (error) {
      const why = reasonOf(error as Error);
      resident.fail(`call: ${why}`, generation);
      throw new NoAnswer(`whisper did not answer: ${why.slice(0, 80)}`);
    }
    try {
      // A broken answer may hold what was said, and the error of its parsing would quote it in the log.
      const answer = parseWhisper(attempt(() => JSON.parse(text)));
      resident.ok(generation);
      return answer;
    } catch (error) {
      resident.errored((error as Error).message, generation);
      throw error;
    }
  }

  return Object.assign(resident, {
    installed: () => existsSync(paths.bin) && existsSync(paths.model),
    call,
  });
}

function commandLine({ model, vad }: EnginePaths, port: number): (string | number)[] {
  const args = ["-m", model, "--host", "127.0.0.1", "--port", port, "-l", "auto", "-sns", "-t", 4];
  return vad && existsSync(vad) ? [...args, "--vad", "-vm", vad] : args;
}

/** What the speech server takes: the piece as a WAV file, and how to read it. */
export function pieceForm(pcm: Uint8Array, language: string): FormData {
  const fields = new FormData();
  fields.append("file", new Blob([wavOf(pcm)], { type: "audio/wav" }), "a.wav");
  fields.append("response_format", "verbose_json");
  fields.append("language", language);
  fields.append("temperature", "0.0");
  fields.append("temperature_inc", "0.2");
  return fields;
}

/** "fetch failed" says nothing; its cause does. */
function reasonOf({ message, cause }: Error): string {
  return cause instanceof Error && cause.message ? cause.message : message;
}
