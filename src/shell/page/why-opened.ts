import { esc } from "../../base/escape-html.ts";
import { icon } from "../../ui/icons.ts";
import type { PageContext } from "../../ui/page/small-windows/shown.ts";
import { button, own } from "./texts.ts";

/** The part of the page that was asked for, by its id there. */
const SECTIONS: Record<string, string> = {
  decisions: "decisions",
  actions: "actions",
  risks: "risks",
  attendees: "attendees",
  transcript: "transcript",
};

export const sectionOf = (focus: string | undefined): string | undefined =>
  focus && Object.hasOwn(SECTIONS, focus) ? SECTIONS[focus] : undefined;

/**
 * The line over a meeting that was found by a search: what was asked for, and what else would fit. No search of the
 * application opens this page so far.
 */
export function whyOpened({ query, recent, alts = [] }: PageContext): string {
  const what = query
    ? `Showing the <b>${recent ? "latest" : "best"} meeting about “${own(query)}”</b>`
    : "Showing the <b>latest meeting</b>";
  const others = alts.map(({ id, title }) => button(esc(title), "open", { id })).join("");
  return `<p class="askline why" dir="ltr">${icon("search", 16)}<span>${what}${others ? " · also:" : ""}</span>${others}</p>`;
}
