import type { Page } from "./page.ts";

/** So long after the last press the next one may be on its way. */
export const NEXT_MS = 2500;
const LOOK_MS = 250;

/** Home's tasks stay in their places while somebody works down them: what was pressed would else move the next one. */
export function createBusyHand({ root, ui, clock, timers, render }: Page) {
  let pressedAt = 0;

  function look(): void {
    const isThere = root.querySelector("#pick:is(:hover, :has(:focus-visible))") !== null;
    if (isThere || clock.now() - pressedAt < NEXT_MS) timers.set("busy hand", LOOK_MS, look);
    else {
      delete ui.places;
      render();
    }
  }

  return {
    install(): void {
      const pressed = ({ target }: MouseEvent) => {
        const pick = (target as Element).closest("#pick li [data-a]")?.closest("#pick");
        if (!pick) return;
        pressedAt = clock.now();
        const idsIn = (list: Element) =>
          [...list.children].flatMap((row) => (row as HTMLElement).dataset.item ?? []);
        ui.places ??= Object.fromEntries(
          [...pick.querySelectorAll<HTMLElement>("[data-list]")].map((list) => [
            list.dataset.list,
            idsIn(list),
          ]),
        );
        look();
      };
      document.addEventListener("click", pressed, { capture: true });
    },
  };
}
