import { inLanguage } from "../../words/language.ts";
import { NOTICE } from "../../words/recording-notice.ts";
import { type IconName, icon } from "../icons.ts";
import type { RecordNotice } from "../state/index.ts";
import { sheetHtml } from "./sheet.ts";
import { aiSwitch } from "./switch.ts";
import { langOf, pbtn, t, type Ui } from "./toolkit.ts";

/**
 * Before a first recording, Start waits until the person has ticked that the others know of it; from Settings the notice can
 * only be read.
 */
export function recordNoticeHtml(notice: RecordNotice | null, ui: Ui): string {
  if (!notice) return "";
  const lang = langOf(ui);
  const words = inLanguage(NOTICE, lang);
  const isFirst = notice.mode === "first";
  const told = ui.noticeOk === true;
  const fact = (glyph: IconName, title: string, body: string) =>
    `<li>${icon(glyph)}<b>${t(title)}</b><small>${t(body)}</small></li>`;
  const start = { cls: "pbtn accent", primary: true, disabled: !told };
  const buttons = isFirst
    ? pbtn(words.cancel, "notice:close") + pbtn(words.start, "notice:confirm", undefined, start)
    : pbtn(words.close, "notice:close", undefined, { cls: "pbtn dark", primary: true });
  const parts = [
    `<h2 id="rnh">${t(words.title)}</h2>`,
    `<p>${t(words.sub)}</p>`,
    `<ul class="facts">${fact("people", words.who, words.whoBody)}${fact("sound", words.audio, words.audioBody)}</ul>`,
    isFirst ? aiSwitch(told, "notice:toggle", undefined, words.toggle) : "",
    `<div class="row">${buttons}</div>`,
  ];
  return sheetHtml({ key: "notice", heading: "rnh", cls: "recnotice" }, lang, parts);
}
