import { HOME } from "../../words/home.ts";
import { OS_DIFF, osKey } from "../../words/system.ts";
import { I, icon } from "../icons.ts";
import { SC_KEYS, type Shortcut, scLabel, shortcutsFor } from "./home-match.ts";
import { fmtN } from "./numbers.ts";
import { attrs, esc, type State, sayText, splitSigns, tx, type Ui } from "./toolkit.ts";

/** What Home's field offers while it has the keyboard. */
export type Popup = {
  html: string;
  /** The popup is open. */
  vis: boolean;
  /** The highlighted entry. */
  act: Shortcut | null;
};

const ICONS: Readonly<Record<Shortcut, string>> = {
  tasks: I.follow,
  meetings: I.meetings,
  all: I.meetings,
  record: I.rec,
  rewrite: icon("pen"),
};

const ACTIONS: Readonly<Record<Shortcut, string>> = {
  tasks: attrs("home:pick", { k: "tasks" }),
  meetings: attrs("home:pick", { k: "meetings" }),
  all: attrs("nav", { view: "meetings" }),
  record: attrs("record:start"),
  rewrite: attrs("nav", { view: "settings", to: "tone" }),
};

/** Every entry is drawn: while the person types, the page only hides and shows them. */
export function popupHtml(state: State, ui: Ui, counts: { tasks: number; total: number }): Popup {
  const noRecord = Boolean(state.live || state.activeMeeting);
  const wanted = shortcutsFor(ui.query, { ...ui, noRecord });
  const vis = Boolean(ui.pop) && !ui.pick && wanted.length > 0;
  const act = wanted.find((key) => key === ui.pk) ?? null;
  const count: Partial<Record<Shortcut, number>> = { tasks: counts.tasks, all: counts.total };
  const entries = SC_KEYS.filter((key) => !(noRecord && key === "record")).map((key) => {
    const on = key === act;
    const n = count[key] ? `<span class="n" dir="ltr">${fmtN(count[key])}</span>` : "";
    const hidden = wanted.includes(key) ? "" : " hidden";
    const title = key === "rewrite" ? ` title="${esc(tx(OS_DIFF[osKey(ui.os)].writeHint, ui))}"` : "";
    return `<button type="button" role="option" id="hpop-${key}" data-k="${key}" class="pop-o${on ? " on" : ""}" aria-selected="${on}" tabindex="-1"${title}${hidden}${ACTIONS[key]}><span class="qg">${ICONS[key]}</span>${labelOf(key, ui)}${n}</button>`;
  });
  const html = `<div class="pop${vis ? " open" : ""}" id="hpop" role="listbox" aria-label="${esc(tx(HOME.shortcuts, ui))}"${vis ? "" : " hidden"}>${entries.join("")}</div>`;
  return { html, vis, act };
}

/** Rewriting shows its keys, too: that is what people are to remember. */
function labelOf(key: Shortcut, ui: Ui): string {
  if (key !== "rewrite") return sayText(scLabel(key, ui), ui, "lbl");
  const { icons, words } = splitSigns(tx(OS_DIFF[osKey(ui.os)].writeChip, ui));
  return `${sayText(words, ui, "lbl")}<span class="n wcap">${icons}</span>`;
}
