import type { Timer } from "../../../base/clock.ts";
import type { Page } from "../page.ts";

/** The same words said twice are heard twice only when there was silence between. */
const BETWEEN_MS = 30;
/** The line is emptied after this: a screen reader that goes through the page later would read old news. */
const STANDS_MS = 5000;

/** Has screen readers speak at once, through one line outside the drawn page. The newest words replace the last. */
export function createAnnouncer({ clock }: Pick<Page, "clock">) {
  const line = document.createElement("div");
  line.id = "sc-say";
  line.className = "sr";
  line.setAttribute("aria-live", "assertive");
  line.setAttribute("aria-atomic", "true");
  document.body.append(line);
  let next: Timer | undefined;
  return (words?: string) => {
    line.textContent = "";
    clock.clearTimeout(next);
    next = clock.setTimeout(() => {
      line.textContent = words ?? "";
      next = clock.setTimeout(() => {
        line.textContent = "";
      }, STANDS_MS);
    }, BETWEEN_MS);
  };
}
