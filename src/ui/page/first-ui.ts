import { langOf } from "../../app/language.ts";
import { attempt } from "../../base/attempt.ts";
import type { Language } from "../../words/language.ts";
import type { WindowOs, WindowUi } from "../state/window-ui.ts";
import { create } from "./drawing/live-column.ts";
import type { Memory } from "./memory.ts";

type Browser = Navigator & { userAgentData?: { platform?: string } };
type WeekInfo = { firstDay?: number };

/** What the window knows of the person before anything was drawn. */
export function firstUi(given: Language | undefined, memory: Memory): WindowUi {
  const lang = given ?? langOf([...navigator.languages, navigator.language]);
  const firstDay = weekStart(navigator.language || (lang === "ar" ? "ar-SA" : "en-US"));
  return {
    os: osOf(navigator),
    lang,
    reduce: false,
    tab: null,
    flagged: {},
    fold: {},
    reasonsFor: null,
    ob: null,
    unsaved: { words: {} },
    sideMin: memory.read("sideMin") === "1",
    org: memory.read("org"),
    opt: create(),
    press: { down: false, at: 0 },
    newAbove: 0,
    ...(firstDay !== undefined && { firstDay }),
    indexRows: indexRowsIn(innerHeight),
    dragHelp: memory.read("dragHelp") !== "1",
  };
}

function osOf(browser: Browser): WindowOs {
  const name = (browser.userAgentData?.platform || browser.platform).toLowerCase();
  if (name.includes("win")) return "win";
  return name.includes("mac") ? "mac" : "other";
}

/** Monday is 1. */
function weekStart(locale: string): number | undefined {
  const day = attempt(() => {
    const found = new Intl.Locale(locale) as Intl.Locale & { getWeekInfo?(): WeekInfo; weekInfo?: WeekInfo };
    return (found.getWeekInfo?.() ?? found.weekInfo)?.firstDay;
  });
  return day !== undefined && day >= 1 && day <= 7 ? day : undefined;
}

/** Rows of 24 px with 1 px between them, in what the month index leaves of the window. */
export const indexRowsIn = (height: number): number => Math.max(0, Math.floor((height - 48 - 18 + 1) / 25));
