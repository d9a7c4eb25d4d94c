import { inLanguage } from "../../words/language.ts";
import { OB_WORDS } from "../../words/onboarding.ts";
import { ST } from "../../words/settings.ts";
import { chipsHtml, fxField, pickedInterests } from "./interest-chips.ts";
import { ORGNAME_MAX, OTHER_MAX, profInit } from "./onboarding-draft.ts";
import { cardHtml } from "./settings-card.ts";
import { esc, langOf, obj, pbtn, type State, str, t, type Ui } from "./toolkit.ts";

/** What the person works on, by which follow-ups are picked. */
export function workHtml(state: State, ui: Ui): string {
  if (!state.me) return "";
  const lang = langOf(ui);
  const words = inLanguage(ST, lang);
  const asked = OB_WORDS.interests[lang];
  const draft = obj(ui.prof ?? profInit(state));
  const interests = obj(draft.interests);
  const field = (name: string, max: number, value: unknown, more: string) =>
    `<input data-f="${name}" maxlength="${max}" dir="auto" ${more} value="${esc(str(value).slice(0, max))}">`;

  const other = field("otherInterest", OTHER_MAX, draft.other, `placeholder="${esc(asked.placeholder)}"`);
  const orgName = field(
    "orgName",
    ORGNAME_MAX,
    draft.orgName,
    `autocomplete="organization" placeholder="${esc(words.orgPh)}"`,
  );
  const fields = [
    interests.other === true
      ? `<label class="field">${t(words.other)}${fxField("set-other", other, ui)}</label>`
      : "",
    `<label class="field">${t(words.orgName)}${fxField("set-org", orgName, ui)}</label>`,
  ];
  const save = { cls: "pbtn dark", primary: true, collect: true };
  const form = [
    `<p class="ssub">${t(words.workSub)}</p>`,
    `<div class="chips ichips small" role="group" aria-label="${esc(asked.question)}">${chipsHtml(interests, asked.labels, "prof:interest")}</div>`,
    `<div class="two">${fields.join("")}</div>`,
    pbtn(words.save, "profile:save", { interests: pickedInterests(interests) }, save),
  ];
  return cardHtml("set-work", words.work, `<div class="sform" data-scope="work">${form.join("")}</div>`);
}
