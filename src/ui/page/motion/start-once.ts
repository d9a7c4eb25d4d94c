/**
 * Tells the style sheet where a motion begins. Only once for each element: one that stays on the page goes on by
 * itself, and another start would make it jump.
 */
export function startOnce(element: Element | null, values: Record<`--${string}`, string>): void {
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return;
  for (const [name, value] of Object.entries(values))
    if (!element.style.getPropertyValue(name)) element.style.setProperty(name, value);
}
