/**
 * Tells the style sheet where a motion begins. Only once for each element: told again, a running motion would jump.
 */
export function startOnce(element: Element | null, values: Record<`--${string}`, string>): void {
  if (!(element instanceof HTMLElement || element instanceof SVGElement)) return;
  for (const [name, value] of Object.entries(values))
    if (!element.style.getPropertyValue(name)) element.style.setProperty(name, value);
}
