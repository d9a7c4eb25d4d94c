import { rtlShare } from "./minutes-text.ts";
import { avatar, esc, say, t, type Ui } from "./toolkit.ts";

/** What the sections of the minutes share. */

export const secHead = (ui: Ui, id: string, title: string, note = ""): string =>
  `<header><h2 id="${id}">${say(title, ui)}</h2>${note && `<span class="note" dir="auto">${esc(note)}</span>`}</header>`;

export const section = (ui: Ui, id: string, title: string, html: string, note = ""): string =>
  `<section class="sec" aria-labelledby="${id}">${secHead(ui, id, title, note)}<div>${html}</div></section>`;

/** A row of chips begins on the side of most of its words. */
export const chipList = (texts: readonly string[], chip: (text: string) => string): string =>
  `<ul class="chips${rtlShare(texts) ? " rtl" : ""}"${rtlShare(texts) ? ' dir="rtl"' : ""}>${texts.map(chip).join("")}</ul>`;

export const personChip = (name: string): string =>
  `<li class="pchip flat">${avatar(name, "sm")}${t(name)}</li>`;
