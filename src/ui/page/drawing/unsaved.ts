import { oneLine } from "../../../base/cut-text.ts";
import type { UiState } from "../../state/ui-state.ts";
import { profInit } from "../../views/onboarding-draft.ts";
import { fieldKey, type Page, screenKey } from "../page.ts";

/*
 * Words that were typed and not saved stay in their field through drawings, searches, other screens and the closing of
 * the window. They are dropped once they are saved or thrown away, or another person signs in.
 */

/** The forms whose words wait while another screen shows. Words typed anywhere else are dropped with their field. */
const WAITS = /^(?:tone|work|otadd-|otr-|card-|task-)/;

export type Unsaved = ReturnType<typeof createUnsaved>;

export function createUnsaved({ root, ui, send }: Pick<Page, "root" | "ui" | "send">) {
  let screen = "";
  let told = "";

  function fields(): Map<string, HTMLInputElement> {
    const all = [...root.querySelectorAll<HTMLInputElement>("[data-f]")];
    return new Map(all.map((field) => [`${screen}|${fieldKey(field)}`, field]));
  }

  /** The application keeps the words while there is no page. */
  function tell(): void {
    ui.unsaved.isInSight = [...fields().keys()].some((key) => key in ui.unsaved.words);
    const now = JSON.stringify(ui.unsaved);
    if (now !== told) send("page:unsaved", ui.unsaved);
    told = now;
  }

  return {
    /** Notes what stands in the fields; runs before each drawing, and with each key. */
    read(): void {
      const { words } = ui.unsaved;
      for (const [key, { value, defaultValue }] of fields())
        if (value === defaultValue) delete words[key];
        else words[key] = value;
      tell();
    },
    /** Runs after each drawing: a field that was made anew gets the words that were typed into the last one. */
    putBack(state: UiState): void {
      // A card's field is the same one on the live screen and in the minutes.
      screen = screenKey(state).replace(/^live/, "meeting");
      const { words } = ui.unsaved;
      const there = fields();
      for (const [key, typed] of Object.entries(words)) {
        const field = there.get(key);
        if (field ? isSaved(field, typed) : !typed || isOver(key, typed, state)) delete words[key];
        else if (field && field.value === field.defaultValue) {
          field.value = typed;
          const fold = field.closest("details");
          if (fold) fold.open = true;
        }
      }
      tell();
    },
  };
}

/** Blanks don't count once the person has left the field: until then they begin the next word. */
function isSaved(field: HTMLInputElement, typed: string): boolean {
  const clean = (words: string) =>
    field.localName === "textarea" ? words.trim() : oneLine(words, words.length);
  const isSame =
    field === document.activeElement
      ? typed === field.defaultValue
      : clean(typed) === clean(field.defaultValue);
  if (isSame) field.value = field.defaultValue;
  return isSame;
}

/** The field's form was closed, or the chosen interest is saved by now. */
function isOver(key: string, typed: string, state: UiState): boolean {
  const [, , scope = "", name = ""] = key.split("|");
  const upcoming = state.home.upcoming;
  if (scope.startsWith("ot") && upcoming && !upcoming.adding && !upcoming.resched) return true;
  const [list, interest = ""] = name.split(".");
  if (list === "interests") return (profInit(state).interests[interest] === true) === (typed === "on");
  return !WAITS.test(scope);
}
