import type { AppLog } from "../base/log.ts";
import type { SpeechLog } from "./types.ts";

/** Speech events as lines of the app log; what went wrong, or fell back, is a warning. */
export function createSpeechLog({ log }: Pick<AppLog, "log">): SpeechLog {
  return ({ ev, ...fields }) =>
    log(ev, fields, fields.error || fields.engine === "whisper-fallback" ? "warn" : "info");
}
