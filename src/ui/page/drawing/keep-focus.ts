import { fieldKey, focusOn } from "../page.ts";
import { type Stood, successorOf, whereStands } from "./successor.ts";

/*
 * A drawing touches only what changed, so a person mostly goes on typing or choosing. This is for the rest: a field or
 * control that was replaced after all, or is gone.
 */

type Focused = {
  element: HTMLElement;
  /** Of a field: its form and name. */
  key: string | null;
  selection: [number | null, number | null] | null;
  /** Of anything else: how to find it again. */
  control: FocusKey | null;
  stood: Stood;
};
/** The control was at this place among those that the selector finds. */
type FocusKey = { selector: string; place: number };

/** What has the keyboard before a drawing. */
export function snapshot(root: Element): Focused | null {
  const element = document.activeElement;
  if (!(element instanceof HTMLElement) || !root.contains(element) || element === root) return null;
  const isField = element.dataset.f !== undefined;
  return {
    element,
    key: isField ? fieldKey(element) : null,
    selection: selectionOf(element),
    control: isField ? null : focusKey(root, element),
    stood: whereStands(root, element),
  };
}

/** Gives the keyboard back after the drawing. Another screen starts afresh. `created`: the elements that are new. */
export function restore(
  root: Element,
  focused: Focused | null,
  isOtherScreen: boolean,
  created: Element[],
): void {
  if (!focused) return;
  const { element, key, selection, control, stood } = focused;
  if (key)
    for (const field of root.querySelectorAll<HTMLInputElement>("[data-f]")) {
      if (fieldKey(field) !== key || document.activeElement === field) continue;
      focusOn(field);
      const [start, end] = selection ?? [];
      if (start !== null && start !== undefined) field.setSelectionRange(start, end ?? start);
    }
  // A control that led to another screen has done its part; Tab goes on from there.
  if (control && isOtherScreen && element.closest(".shell")) element.blur();
  if (isOtherScreen || root.contains(document.activeElement)) return;
  const found = control ? root.querySelectorAll(control.selector) : [];
  if (!focusOn(found[control?.place ?? 0] ?? found[0])) focusOn(successorOf(stood, created));
}

function selectionOf(element: HTMLElement): [number | null, number | null] | null {
  if (!(element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement)) return null;
  return [element.selectionStart, element.selectionEnd];
}

function focusKey(root: Element, element: HTMLElement): FocusKey | null {
  const { a, p, item, card, swipe } = element.dataset;
  const is = (name: string, value: string) => `[data-${name}="${CSS.escape(value)}"]`;
  const selector =
    a !== undefined
      ? `${is("a", a)}${p === undefined ? ":not([data-p])" : is("p", p)}`
      : element.localName === "summary"
        ? "summary"
        : swipe !== undefined && (item ?? card) !== undefined
          ? `${item === undefined ? is("card", card!) : is("item", item)}[data-swipe]`
          : element.id && `#${CSS.escape(element.id)}`;
  return selector ? { selector, place: [...root.querySelectorAll(selector)].indexOf(element) } : null;
}
