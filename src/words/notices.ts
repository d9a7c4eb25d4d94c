import { entryOf } from "../base/entry-of.ts";
import { tr } from "./arabic.ts";
import { DM } from "./decision-memory.ts";
import type { Language, Phrase } from "./language.ts";
import { PERMISSION } from "./permissions.ts";
import { RECORDING_TEXT } from "./safeguards.ts";
import { SOUT } from "./sign-in.ts";

/** The notices that the window words itself, by their code; any other is translated as it came. */
const NOTE_T: Readonly<Record<string, Phrase>> = {
  earlier_gone: DM.earlierGone,
  too_short: RECORDING_TEXT.tooShort,
  guest_warn: RECORDING_TEXT.warn,
  restart_busy: PERMISSION.restartBusy,
  signout_stopped: SOUT.stopped,
};

/** The line at the top of the window that tells what went wrong or was done; empty when there is nothing to say. */
export const noticeText = (notice: { code: string; text: string } | null, lang: Language): string =>
  notice ? (entryOf(NOTE_T, notice.code)?.[lang] ?? tr(notice.text, lang)) : "";
