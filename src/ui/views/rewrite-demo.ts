import type { Phrase } from "../../words/language.ts";
import { OS_DIFF, osKey } from "../../words/system.ts";
import { DEMO, WRITING } from "../../words/writing.ts";
import { icon } from "../icons.ts";
import { esc, say, sayText, splitSigns, tx, type Ui } from "./toolkit.ts";

/**
 * A picture for the onboarding and Settings: a rough message is rewritten, over and over. The onboarding also shows which
 * key does it.
 */
export function writeDemoHtml(ui: Ui, key: "set" | "ob" | "x" = "x"): string {
  if (ui.reduce)
    return `<div class="wdemo still" role="img" aria-label="${esc(tx(WRITING.demo, ui))}"><p dir="rtl" lang="ar">${DEMO.rough}</p><p dir="rtl" lang="ar">${icon("forward", 14, "turns")}${DEMO.fixed}</p></div>`;
  const cap = key === "ob" ? `<span class="wcap">${signed(OS_DIFF[osKey(ui.os)].writeChip, ui)}</span>` : "";
  const stages = `<b lang="ar">كافو</b><b>${say(WRITING.rewriting, ui)}</b><b>${say(WRITING.replaced, ui)}</b>`;
  return `<div class="wdemo" data-demo="${key}" aria-hidden="true"><div class="wfield" dir="rtl" lang="ar"><p class="wrough">${DEMO.rough}</p><p class="wfixed">${DEMO.fixed}</p></div><div class="wkeys">${cap}<span class="wpill">${signed(WRITING.rewrite, ui)}</span><span class="wsay">${stages}</span></div></div>`;
}

function signed(words: Phrase, ui: Ui): string {
  const signs = splitSigns(tx(words, ui));
  return signs.icons + sayText(signs.words, ui);
}
