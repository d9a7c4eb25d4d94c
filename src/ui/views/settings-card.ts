import { I, type IconName, icon } from "../icons.ts";
import { attrs, control, esc, sayText, t, type Ui, type ViewAction } from "./toolkit.ts";

/** One group of Settings: its heading, and what it holds. */
export const settingsCardHtml = (headingId: string, title: string, body: string): string =>
  `<section class="scard"><h2 id="${esc(headingId)}">${t(title)}</h2>${body}</section>`;

/** Makes a card fold: its heading becomes the button that opens it. Other markup stays as it is. */
export function settingsGroupHtml(key: string, card: string, open: boolean): string {
  const parts = /^<section class="scard"([^>]*)><h2 id="([^"]*)">(.*?)<\/h2>(.*)<\/section>$/s.exec(card);
  if (!parts) return card;
  const [, more, id, title, body] = parts;
  const toggle = `<button type="button" class="shead"${attrs("settings:group", { k: key })} aria-expanded="${open}" aria-controls="sgb-${key}">${title}${I.chev}</button>`;
  return `<section class="scard"${more} data-group="${key}" data-open="${open}"><h2 id="${id}">${toggle}</h2><div class="sgbody" id="sgb-${key}" role="region" aria-labelledby="${id}"${open ? "" : " inert"}>${body}</div></section>`;
}

/** A row that leads somewhere. */
export const srow = (
  glyph: IconName,
  title: string,
  line: string,
  ui: Ui,
  action: ViewAction,
  payload?: unknown,
): string =>
  control(
    `${icon(glyph)}<b>${sayText(title, ui)}</b><small>${sayText(line, ui)}</small>${icon("forward", 16, "turns")}`,
    action,
    payload,
    { cls: "srow" },
  );
