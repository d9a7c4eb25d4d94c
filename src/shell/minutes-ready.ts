import { createHash } from "node:crypto";
import { cutText } from "../base/cut-text.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { Language } from "../words/language.ts";
import { minutesReadyWords } from "../words/minutes-ready.ts";

/** Meetings beyond that are forgotten, the oldest first. */
const REMEMBERED = 2000;

type Announced = Pick<MeetingRecord, "id" | "status" | "summary"> & { quiet?: boolean };

/** Decides whether to say that minutes are ready: once for each summary, though a meeting comes to rest more than once. */
export function createAnnouncer() {
  /** The digest of the last summary that was announced, by the meeting's id. */
  const announced = new Map<string, string>();
  return {
    shouldNotify({ id, quiet, summary, status }: Announced): boolean {
      if (!id || quiet || !summary || status !== "done") return false;
      const digest = createHash("sha1").update(JSON.stringify(summary)).digest("hex");
      if (announced.get(id) === digest) return false;
      announced.delete(id);
      announced.set(id, digest);
      if (announced.size > REMEMBERED) announced.delete(announced.keys().next().value!);
      return true;
    },
  };
}

/**
 * The words of that notice, with what the minutes lack (`lacking`). They may stand on a shared screen, so nothing of the
 * minutes is in them. `inPill` asks for no click: the pill takes none.
 */
export function readyNotice(
  { title }: { title?: string },
  lang: Language,
  lacking = "",
): { title: string; body: string; inPill: string } {
  const words = minutesReadyWords(lang);
  const said = (...sentences: string[]) => sentences.filter(Boolean).join(" ");
  const named = cutText((title ?? "").replace(/\s+/g, " ").trim(), 120);
  if (named)
    return {
      title: named,
      body: said(words.ready, words.click, lacking),
      inPill: said(words.ready, lacking),
    };
  const body = said(words.open, lacking);
  return { title: words.title, body, inPill: body };
}
