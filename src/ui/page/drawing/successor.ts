import { focusables } from "../keyboard/tab-trap.ts";

/* Somebody at the keyboard presses a control, and the drawing takes it away: this finds where they go on. */

/** Where the control stood. */
export type Stood = { around: Element[]; x: number; y: number };

export function whereStands(root: Element, element: Element): Stood {
  const around: Element[] = [];
  for (let on = element.parentElement; on && on !== root; on = on.parentElement) around.push(on);
  const { left, width, top, height } = element.getBoundingClientRect();
  return { around, x: left + width / 2, y: top + height / 2 };
}

/** What has taken its place: the first field of a form that has just come, or else the nearest control. */
export function successorOf({ around, x, y }: Stood, created: readonly Element[]): HTMLElement | undefined {
  for (const place of around) {
    const there = place.isConnected ? focusables(place) : [];
    if (there.length === 0) continue;
    const isNew = (element: Element) => created.some((one) => one.contains(element));
    const distance = (element: Element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      return Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom));
    };
    const field = there.find((element) => element.dataset.f !== undefined && isNew(element));
    return field ?? there.reduce((best, one) => (distance(one) < distance(best) ? one : best));
  }
  return undefined;
}
