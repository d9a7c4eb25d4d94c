import { esc } from "../../base/escape-html.ts";
import type { EarlierRef, FollowupItem } from "../../record/index.ts";

/** The direction that a text of the meeting is set in: Arabic letters decide, digits don't. */
export function directionOf(text: string): "rtl" | "ltr" {
  const letters = text.match(/\p{L}/gu)?.length ?? 0;
  const arabic = text.match(/[\u0600-\u06FF]/g)?.length ?? 0;
  return letters > 0 && arabic / letters > 0.4 ? "rtl" : "ltr";
}

/** A text that finds its own direction and keeps to the edge of the page. */
export const own = (text: unknown): string => `<span class="t" dir="auto">${esc(text)}</span>`;

/** Times, counts and percentages read the same in both scripts. */
export const fixed = (text: unknown): string => `<span dir="ltr">${esc(text)}</span>`;

/** A control of the page: what it asks for stands in its data, and the main process decides. */
export function button(
  label: string,
  action: string,
  data: Record<string, string> = {},
  look = "pbtn out",
  title = "",
): string {
  const values = Object.entries(data).map(([key, value]) => ` data-${key}="${esc(value)}"`);
  const tip = title ? ` title="${esc(title)}"` : "";
  return `<button type="button" class="${look}" data-act="${action}"${values.join("")}${tip}>${label}</button>`;
}

/** A part of the page: its name in the margin, its words beside it. */
export const part = (heading: string, content: string, id = ""): string =>
  `<section class="part"${id ? ` id="${id}"` : ""}><h2>${heading}</h2><div>${content}</div></section>`;

export const filled = (...texts: unknown[]): string[] => texts.filter(Boolean).map(String);

/** What a follow-up says, whatever its kind. */
export const mainText = (item: FollowupItem): string => item.q ?? item.idea ?? item.claim ?? item.item ?? "";

export const earlierLabel = ({ date, title }: Pick<EarlierRef, "date" | "title">): string =>
  filled(date, title).join(" · ");
