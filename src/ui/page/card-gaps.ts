import { attempt } from "../../base/attempt.ts";
import { NEXT_MS } from "./busy-hand.ts";
import type { Page } from "./page.ts";

const CLOSE_MS = 240;

/** Whether the cards below this one are somebody's next: they stay where they are when it leaves. */
export const leavesGap = (card: Element): boolean =>
  card.matches(".xcard[data-card]") &&
  card.parentElement?.matches(":hover") === true &&
  card.nextElementSibling?.matches(".xcard, .xgap") === true;

type Needs = Pick<Page, "root" | "ui" | "timers"> & {
  /** What moves between the two comes under a hand by itself. */
  aim: { beforeDrawing(): void; afterDrawing(): void };
};

/** The places of answered cards, which close a moment after the last answer. */
export function createCardGaps({ root, ui, timers, aim }: Needs) {
  const gaps = () => [...root.querySelectorAll<HTMLElement>(".xgap")];

  function close(): void {
    aim.beforeDrawing();
    const open = gaps();
    const lists = new Set(open.map((gap) => gap.parentElement!));
    // What glides by can't be pressed.
    for (const list of lists) list.style.pointerEvents = "none";
    for (const gap of open) {
      gap.style.minHeight = "0";
      const to = { height: "0", margin: "0", padding: "0" };
      if (!ui.reduce) attempt(() => gap.animate([{}, to], { duration: CLOSE_MS, fill: "forwards" }));
    }
    timers.set("gaps", ui.reduce ? 0 : CLOSE_MS, () => {
      for (const gap of open) gap.remove();
      for (const list of lists) list.style.pointerEvents = "";
      aim.afterDrawing();
    });
  }

  return {
    /** What stands in the place of an element that a drawing takes away, if anything. */
    inPlaceOf(element: Element): Element | null {
      if (!leavesGap(element)) return null;
      const gap = document.createElement("div");
      gap.className = "xgap";
      gap.dataset.card = (element as HTMLElement).dataset.card!;
      gap.style.height = `${element.getBoundingClientRect().height}px`;
      timers.set("gaps", NEXT_MS, close);
      return gap;
    },
    afterDrawing(): void {
      for (const gap of gaps())
        if (root.querySelector(`.xcard[data-card="${CSS.escape(gap.dataset.card!)}"]`)) gap.remove();
    },
  };
}
