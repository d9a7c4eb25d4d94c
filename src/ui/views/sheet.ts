import type { Language } from "../../words/language.ts";
import { icon } from "../icons.ts";
import { control, esc, rtlAttr, type ViewAction } from "./toolkit.ts";

type Sheet = {
  /** Names the sheet, and the scope of its fields. */
  key: string;
  /** The ids of its heading and of the line that says what it is about. */
  heading: string;
  about?: string;
  cls?: string;
  /** The sheet grows while it is used. It hangs from the top, so that its heading stays where it is. */
  high?: boolean;
  /** Something is about to be lost. */
  alert?: boolean;
};

/** Everything that asks for an answer before the page goes on: a card inside a veil. */
export function sheetHtml(
  { key, heading, about, cls, high, alert }: Sheet,
  lang: Language,
  parts: readonly string[],
): string {
  const described = about ? ` aria-describedby="${about}"` : "";
  const card = `class="dcard${cls ? ` ${cls}` : ""}" data-card="${key}" data-scope="${key}"`;
  const role = `role="${alert ? "alertdialog" : "dialog"}" aria-modal="true" aria-labelledby="${heading}"${described}`;
  return `<div class="dveil${high ? " high" : ""}"${rtlAttr(lang)}><section ${card} ${role}>${parts.join("")}</section></div>`;
}

/** The sheet's title, with its Close button beside it. */
export function sheetHead(
  heading: string,
  titleHtml: string,
  close: { words: string; action: ViewAction; payload?: unknown },
): string {
  const { words, action, payload } = close;
  const button = control(icon("close"), action, payload, { cls: "icbtn", title: words, aria: words });
  return `<header class="dhead"><h2 id="${esc(heading)}">${titleHtml}</h2>${button}</header>`;
}
