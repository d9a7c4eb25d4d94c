import { icon } from "../icons.ts";
import { INTERESTS, type Interest } from "../state/index.ts";
import { beamOrRing } from "./beam.ts";
import { control, t, type Ui } from "./toolkit.ts";

/** By key, as the page keeps it. */
type Picked = Readonly<Partial<Record<string, boolean>>>;

/** What people work on, by which follow-ups are picked; the onboarding and Settings ask it alike. */
export const chipsHtml = (
  picked: Picked,
  labels: Readonly<Record<Interest, string>>,
  action: "ob:interest" | "prof:interest",
): string =>
  INTERESTS.map((key, index) => {
    const on = picked[key] === true;
    return control(
      `${on ? icon("check", 14) : ""}${t(labels[key])}`,
      action,
      { key },
      {
        cls: `chip ra c${index + 1}${on ? " on" : ""}`,
        pressed: on,
      },
    );
  }).join("");

/** A field inside a beam of light. */
export function fxField(key: string, input: string, ui: Ui, extraClass = ""): string {
  return `<span class="fxfield${extraClass && ` ${extraClass}`}">${beamOrRing(key, ui)}${input}</span>`;
}

/** The keys that are on, in their own order. */
export const pickedInterests = (picked: Picked): Interest[] =>
  INTERESTS.filter((key) => picked[key] === true);
