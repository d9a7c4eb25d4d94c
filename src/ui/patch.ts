/** A stretch of a page, known by its key from one drawing to the next. */
export type Stretch = { key: string; html: string; look?: string };

/**
 * Draws stretches into a container and touches only those that changed: an open menu, a selection or an animation
 * in the others goes on.
 */
export function createPatch(container: Element): (stretches: Stretch[]) => void {
  const drawn = new Map<string, { element: HTMLElement; html: string }>();
  return (stretches) => {
    const keys = new Set(stretches.map(({ key }) => key));
    for (const [key, { element }] of drawn)
      if (!keys.has(key)) {
        element.remove();
        drawn.delete(key);
      }
    stretches.forEach(({ key, html, look }, place) => {
      let there = drawn.get(key);
      if (!there) {
        there = { element: document.createElement("div"), html: "" };
        if (look) there.element.className = look;
        drawn.set(key, there);
      }
      if (there.html !== html) {
        there.element.innerHTML = html;
        there.html = html;
      }
      if (container.children[place] !== there.element)
        container.insertBefore(there.element, container.children[place] ?? null);
    });
  };
}
