import { readFileSync, writeFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { fileURLToPath } from "node:url";
import { madeOnce } from "./made-once.ts";
import { sentenceModel } from "./sentence-model.ts";
import { voiceModel } from "./voice-model.ts";
import { whisperPrograms } from "./whisper-programs.ts";

/** What the models hear, whatever is said. */
export const SAID = {
  en: "We decided to launch on the first of March",
  ar: "قررنا إطلاق الموقع في أول مارس",
};

/** Three seconds of a voice: in anything else voice detection finds nothing to read. */
export const VOICE = new Uint8Array(
  readFileSync(fileURLToPath(new URL("../samples/meeting.wav", import.meta.url))).subarray(
    44 + 5.4 * 32_000,
    44 + 8.4 * 32_000,
  ),
);

/** The real speech server with one model for each language and voice detection, as a release runs it. */
export async function testSpeech() {
  const [{ server, cli }, modelEn, modelAr, vad] = await Promise.all([
    whisperPrograms(),
    sentenceModel(SAID.en, "en"),
    sentenceModel(SAID.ar, "ar"),
    voiceModel(),
  ]);
  return { server: await onOneThread(server), cli, modelEn, modelAr, vad };
}

/**
 * On a machine busy with other tests, threads that wait for each other take seconds for what one does in a fifth of a
 * second. The last of two settings counts; voice detection takes its four threads whatever is set, hence the limit.
 */
async function onOneThread(server: string): Promise<string> {
  if (process.platform === "win32") return server;
  const script = `#!/bin/sh\nOMP_THREAD_LIMIT=1 exec "${server}" "$@" -t 1\n`;
  return madeOnce(`one-thread-${basename(dirname(server))}`, (draft) =>
    writeFileSync(draft, script, { mode: 0o755 }),
  );
}
