import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Clock } from "../base/clock.ts";
import { freeBytes } from "../base/free-bytes.ts";
import type { NotesStore } from "../context/index.ts";
import { Meetings, storageGuards } from "../meetings/index.ts";
import { type Summarizer, speakerNames } from "../minutes/index.ts";
import type { Platform } from "../platform/index.ts";
import type { makeSpeech } from "./speech.ts";

type StoreNeeds = {
  platform: Platform;
  env: NodeJS.ProcessEnv;
  clock: Clock;
  notes: NotesStore;
  speech: ReturnType<typeof makeSpeech>;
  summarizer: Summarizer;
};

/** The one store of meetings, with what other capabilities add to its operations. */
export function makeStore({ platform, env, clock, notes, speech, summarizer }: StoreNeeds): Meetings {
  const Store = class extends Meetings {};
  Store.around("speaker names", speakerNames);
  Store.around("storage guards", storageGuards({ freeBytes, clock, oweFailed: () => false }));
  return new Store({
    root: env.KELOAPP_MEETINGS || join(notes.DIR, "meetings"),
    discarded: env.KELOAPP_DISCARDED || join(platform.dataDir(), "discarded"),
    spool: join(tmpdir(), "quorvel-spool"),
    // A store elsewhere is a trial: the owner's diary hears nothing of it.
    notes: env.KELOAPP_MEETINGS ? { DIR: notes.DIR, note() {} } : notes,
    clock,
    log: speech.speechLog,
    release: platform.release,
    ffmpeg: platform.ffmpeg,
    createLive: speech.createLive,
    ...(platform.release() ? {} : { owner: speech.ownerSpeech }),
    summarizer,
  });
}
