import { attempt } from "../base/attempt.ts";
import type { Language } from "../words/language.ts";

/**
 * The one decision which language everything shown speaks, whatever is spoken in the meetings. It is made anew each time a
 * word is about to be shown, so a change is seen at once and no two places can disagree.
 */
export const LANGS = ["ar", "en"] as const satisfies readonly Language[];
/** What the settings offer; "device" follows the system. */
export const CHOICES = ["device", "ar", "en"] as const;
export type LanguageChoice = (typeof CHOICES)[number];

/** The switch that hands the decision to a window's page. */
export const ARG = "--quorvel-ui-lang=";

/** What the system reports. */
type SystemLanguages = { preferredLanguages?(): unknown; locale?(): unknown };
type LanguageSettings = { uiLang?: unknown };
export type LanguageView = { choice: LanguageChoice; device: Language; ui: Language };

type Reported = { preferred: unknown; locale: unknown };

export function decide({ saved, preferred, locale }: { saved?: unknown } & Reported): Language {
  if (isLanguage(saved)) return saved;
  const tags = Array.isArray(preferred)
    ? preferred.filter((tag) => typeof tag === "string" && tag !== "")
    : [];
  return langOf(tags.length > 0 ? tags : locale);
}

/** The language of a tag, or of the first of a list: "ar" and "ar-SA" are Arabic, "arn" is Mapudungun. */
export function langOf(tags: unknown): Language {
  const first: unknown = Array.isArray(tags) ? tags[0] : tags;
  return typeof first === "string" && /^ar(?!\w)/i.test(first) ? "ar" : "en";
}

function systemOf(app: SystemLanguages): Reported {
  return {
    preferred: attempt(() => app.preferredLanguages?.()) ?? [],
    locale: attempt(() => app.locale?.()) ?? "",
  };
}

export function fromApp(app: SystemLanguages, settings: LanguageSettings): Language {
  return decide({ saved: settings.uiLang, ...systemOf(app) });
}

export function choiceOf(settings: LanguageSettings): LanguageChoice {
  return isLanguage(settings.uiLang) ? settings.uiLang : "device";
}

export function view(app: SystemLanguages, settings: LanguageSettings): LanguageView {
  const choice = choiceOf(settings);
  const device = decide(systemOf(app));
  return { choice, device, ui: choice === "device" ? device : choice };
}

/** Changes the settings and answers whether it did; the caller saves them. */
export function applyChoice(settings: LanguageSettings, choice: unknown): boolean {
  if (choice === "device") return "uiLang" in settings && delete settings.uiLang;
  if (!isLanguage(choice) || settings.uiLang === choice) return false;
  settings.uiLang = choice;
  return true;
}

export function arg(lang: unknown): string {
  return `${ARG}${lang === "ar" ? "ar" : "en"}`;
}

function isLanguage(value: unknown): value is Language {
  return value === "ar" || value === "en";
}
