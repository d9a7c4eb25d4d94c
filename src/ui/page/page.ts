import type { Clock, Timer } from "../../base/clock.ts";
import type { Actions, PageReports } from "../state/actions.ts";
import type { UiState } from "../state/ui-state.ts";
import type { WindowUi } from "../state/window-ui.ts";
import { parsePayload } from "../views/toolkit.ts";

/* What the parts of the app window's page share, and how they find a control, a field or a row in it. */

type Sent = Actions & PageReports;
export type Send = <Name extends keyof Sent>(
  name: Name,
  ...payload: undefined extends Sent[Name] ? [payload?: Sent[Name]] : [payload: Sent[Name]]
) => void;

/** What the parts of the page share. */
export type Page = {
  root: HTMLElement;
  /** What the person is doing in this window; after a change of it, `render` draws the page. */
  ui: WindowUi;
  clock: Clock;
  timers: Timers;
  /** The newest state; null before the first. */
  state(): UiState | null;
  /** Draws the page; while a pointer is down or a card moves, the drawing waits for the end of that. */
  render(): void;
  /** True during a drawing: a focus that moves then is not the person's doing. */
  isDrawing(): boolean;
  /** This element no longer looks as it was drawn: the next drawing makes it anew. */
  changed(element: Element): void;
  send: Send;
};

/** One timeout for each purpose: setting it again starts it anew. */
export type Timers = {
  set(name: string, ms: number, run: () => void): void;
  clear(name: string): void;
  has(name: string): boolean;
};

export function createTimers(clock: Clock): Timers {
  const running = new Map<string, Timer>();
  const clear = (name: string) => {
    clock.clearTimeout(running.get(name));
    running.delete(name);
  };
  return {
    has: (name) => running.has(name),
    clear,
    set(name, ms, run) {
      clear(name);
      const timer = clock.setTimeout(() => {
        running.delete(name);
        run();
      }, ms);
      running.set(name, timer);
    },
  };
}

/** Names what shows: each screen is a place of its own, and so is each meeting's, in progress or with its minutes. */
export function screenKey(state: UiState | null): string {
  if (!state) return "";
  const id = state.view === "meeting" ? state.meeting?.id : state.view === "live" && state.live?.meetingId;
  return `${state.view}|${id || ""}`;
}

/** The nearest element of this kind at the target of an event. The document, where some events happen, lies in none. */
export const closestTo = (target: EventTarget | null, selector: string): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

/** Gives the keyboard to an element and leaves the page where it stands. */
export function focusOn(element: Element | null | undefined, select = false): boolean {
  if (!(element instanceof HTMLElement) || element.matches(":disabled") || element.closest("[inert]"))
    return false;
  element.focus({ preventScroll: true });
  if (select && element instanceof HTMLInputElement) element.select();
  return document.activeElement === element;
}

/** The field of this name in the form of this scope. */
export const fieldOf = (root: Element, scope: string, name: string): HTMLInputElement | null =>
  root.querySelector(`[data-scope="${CSS.escape(scope)}"] [data-f="${CSS.escape(name)}"]`);

/** Names a field, so that it is found again: its form and its own name. */
export const fieldKey = (field: HTMLElement): string =>
  `${field.closest<HTMLElement>("[data-scope]")?.dataset.scope ?? ""}|${field.dataset.f}`;

/** The control with this action whose payload holds these values. */
export function controlOf(
  root: Element,
  action: string,
  holds: Record<string, unknown> = {},
): HTMLElement | null {
  const controls = root.querySelectorAll<HTMLElement>(`[data-a="${CSS.escape(action)}"]`);
  for (const control of controls) {
    const payload = parsePayload(control.dataset.p);
    if (Object.entries(holds).every(([name, value]) => payload[name] === value)) return control;
  }
  return null;
}

/** The element whose `data-…` attribute holds this value. */
export const byData = (root: ParentNode, name: string, value: string): HTMLElement | null =>
  root.querySelector(`[data-${name}="${CSS.escape(value)}"]`);
