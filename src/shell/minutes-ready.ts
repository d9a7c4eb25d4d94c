import { createHash } from "node:crypto";
import { cutText } from "../base/cut-text.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { minutesReadyWords } from "../words/minutes-ready.ts";

const REMEMBERED = 2000;

type Announced = Pick<MeetingRecord, "id" | "status" | "summary"> & { quiet?: boolean };

/** A meeting comes to rest more than once. The person is told once for each meeting and summary. */
export function createAnnouncer() {
  const told = new Map<string, string>();
  return {
    shouldNotify({ id, quiet, summary, status }: Announced): boolean {
      if (!id || quiet || !summary || status !== "done") return false;
      const key = createHash("sha1").update(JSON.stringify(summary)).digest("hex");
      if (told.get(id) === key) return false;
      told.delete(id);
      told.set(id, key);
      if (told.size > REMEMBERED) told.delete(told.keys().next().value!);
      return true;
    },
  };
}

/** The notification's words. They may stand on a shared screen, so nothing of the minutes is in them. */
export function readyNotice({ title }: { title?: string }, lang: Language): { title: string; body: string } {
  const words = minutesReadyWords(lang);
  const named = cutText((title ?? "").replace(/\s+/g, " ").trim(), 120);
  return named
    ? { title: named, body: `${words.ready} ${words.click}` }
    : { title: words.title, body: words.open };
}
