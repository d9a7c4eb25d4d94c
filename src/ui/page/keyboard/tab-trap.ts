const FOCUSABLE = [
  "button:not(:disabled)",
  "a[href]",
  "input:not(:disabled)",
  "select:not(:disabled)",
  "textarea:not(:disabled)",
  "summary",
  "[tabindex]",
].join();

/** What the keyboard can reach inside an element, in order. */
export const focusables = (container: Element): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.closest("[inert]") && element.checkVisibility(),
  );

/** Keeps Tab inside an open sheet or menu. True when it moved the focus; the key's own effect is then cancelled. */
export function trapTab(
  key: Pick<KeyboardEvent, "key" | "altKey" | "ctrlKey" | "metaKey" | "shiftKey">,
  container: Element | null,
  active: Element | null,
): boolean {
  if (key.key !== "Tab" || key.altKey || key.ctrlKey || key.metaKey || !container) return false;
  const all = focusables(container);
  const [first, last] = [all[0], all.at(-1)];
  const isInside = all.includes(active as HTMLElement);
  const target = key.shiftKey
    ? !isInside || active === first
      ? last
      : null
    : !isInside || active === last
      ? first
      : null;
  target?.focus({ preventScroll: true });
  return Boolean(target);
}
