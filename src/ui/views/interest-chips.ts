import { icon } from "../icons.ts";
import { INTERESTS, type Interest } from "../state/index.ts";
import { control, fx, t, type Ui } from "./toolkit.ts";

/** By key, as the page keeps it. */
type Picked = Readonly<Partial<Record<string, boolean>>>;

/** What people work on; the welcome and Settings ask it alike. */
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

/** A field inside a beam of light; a still ring stands there until the light does. */
export function fxField(key: string, input: string, ui: Ui, extraClass = ""): string {
  const ring = '<i class="fxring"></i>';
  const look = { size: "md", theme: "light", variant: "colorful", strength: 1 };
  const beam = ui.reduce === true ? ring : fx("beam", key, look, ring);
  return `<span class="fxfield${extraClass && ` ${extraClass}`}">${beam}${input}</span>`;
}

/** The keys that are on, in their own order. */
export const pickedInterests = (picked: Picked): Interest[] =>
  INTERESTS.filter((key) => picked[key] === true);
