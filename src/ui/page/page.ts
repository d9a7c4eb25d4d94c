import type { Clock, Timer } from "../../base/clock.ts";
import type { Actions, PageReports } from "../state/actions.ts";
import type { UiState } from "../state/ui-state.ts";
import type { WindowUi } from "../state/window-ui.ts";

type Sent = Actions & PageReports;
export type Send = <Name extends keyof Sent>(
  name: Name,
  ...payload: undefined extends Sent[Name] ? [payload?: Sent[Name]] : [payload: Sent[Name]]
) => void;

/** What the parts of the page share. */
export type Page = {
  root: HTMLElement;
  /** What the person is doing in this window; whoever changes it draws the page anew. */
  ui: WindowUi;
  clock: Clock;
  timers: Timers;
  /** The newest state; null before the first. */
  state(): UiState | null;
  /** Draws the page as soon as nothing on it has to stand still. */
  render(): void;
  /** The page is being drawn: a focus that moves now is nobody's doing. */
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

/** Gives the keyboard to an element and leaves the page where it stands. */
export function focusOn(element: Element | null | undefined, select = false): boolean {
  if (!(element instanceof HTMLElement) || element.matches(":disabled") || element.closest("[inert]"))
    return false;
  element.focus({ preventScroll: true });
  if (select && element instanceof HTMLInputElement) element.select();
  return document.activeElement === element;
}

/** A field by the scope that it stands in. */
export const fieldOf = (root: Element, scope: string, name: string): HTMLInputElement | null =>
  root.querySelector(`[data-scope="${CSS.escape(scope)}"] [data-f="${CSS.escape(name)}"]`);

/** The control with this action whose payload holds these values. */
export function controlOf(
  root: Element,
  action: string,
  holds: Record<string, unknown> = {},
): HTMLElement | null {
  const controls = root.querySelectorAll<HTMLElement>(`[data-a="${CSS.escape(action)}"]`);
  for (const control of controls) {
    const payload = payloadOf(control);
    if (Object.entries(holds).every(([name, value]) => payload[name] === value)) return control;
  }
  return null;
}

export function payloadOf({ dataset }: HTMLElement): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(dataset.p ?? "{}");
    return value !== null && typeof value === "object" ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}

/** What the page remembers between its runs ("local") or until the window closes ("session"). */
export function createMemory(kind: "local" | "session") {
  // Reaching for the storage may itself be refused; the page then remembers nothing.
  const storage = (): Storage => (kind === "local" ? localStorage : sessionStorage);
  return {
    read(key: string): string | null {
      try {
        return storage().getItem(`qv.${key}`);
      } catch {
        return null;
      }
    },
    /** Null forgets it. */
    write(key: string, value: string | null): void {
      try {
        if (value === null) storage().removeItem(`qv.${key}`);
        else storage().setItem(`qv.${key}`, value);
      } catch {
        // It lives on in memory.
      }
    },
  };
}

/** `data-…` values become selectors safely. */
export const byData = <E extends HTMLElement = HTMLElement>(
  root: ParentNode,
  name: string,
  value: string,
): E | null => root.querySelector<E>(`[data-${name}="${CSS.escape(value)}"]`);
