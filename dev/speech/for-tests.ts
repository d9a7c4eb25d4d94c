import { writeFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { madeOnce } from "./made-once.ts";
import { sentenceModel } from "./sentence-model.ts";
import { whisperPrograms } from "./whisper-programs.ts";

/** What the models hear, whatever the sound. */
export const SAID = {
  en: "We decided to launch on the first of March",
  ar: "قررنا إطلاق الموقع في أول مارس",
};

/** The real speech server with one model for each language, ready to run. */
export async function testSpeech() {
  const [{ server, cli }, modelEn, modelAr] = await Promise.all([
    whisperPrograms(),
    sentenceModel(SAID.en, "en"),
    sentenceModel(SAID.ar, "ar"),
  ]);
  /** No voice detection: the file is missing, and the server starts without it. */
  const vad = `${modelEn}.no-vad`;
  return { server: await onOneThread(server), cli, modelEn, modelAr, vad };
}

/**
 * The server's threads wait for each other by spinning: on a machine busy with other tests, four of them take
 * seconds for what one does in a fifth of a second. The last of two settings counts.
 */
async function onOneThread(server: string): Promise<string> {
  if (process.platform === "win32") return server;
  const script = `#!/bin/sh\nexec "${server}" "$@" -t 1\n`;
  return madeOnce(`one-thread-${basename(dirname(server))}`, (draft) =>
    writeFileSync(draft, script, { mode: 0o755 }),
  );
}
