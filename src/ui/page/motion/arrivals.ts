import type { UiState } from "../../state/ui-state.ts";
import { cadence } from "../../views/cadence.ts";
import { arrivedIds } from "../../views/meetings-sections.ts";
import { hash } from "../../views/toolkit.ts";
import type { Page } from "../page.ts";

/** How long a row shows that its minutes have just come. */
const ARRIVED_MS = 3200;
const BEFORE_TYPING_MS = 300;
/** The rhythm is that of the onboarding's words, which are typed faster. */
const PACE = 0.45;

/** Minutes that come while the list is open: their rows glow once, and their decision is typed in. */
export function createArrivals({ root, ui, clock, render }: Pick<Page, "root" | "ui" | "clock" | "render">) {
  const typing = new WeakSet<Element>();

  function type(line: HTMLElement): void {
    const full = line.dataset.full ?? "";
    const start = Number(line.dataset.at) || 0;
    const pieces = cadence(full, hash(full));
    typing.add(line);
    const step = () => {
      if (!line.isConnected) return;
      const at = (clock.now() - start - BEFORE_TYPING_MS) * PACE;
      const next = pieces.findIndex((piece) => piece.at > at);
      const shown = next < 0 ? pieces : pieces.slice(0, next);
      const text = shown.map((piece) => piece.text).join("");
      if (line.textContent !== text) line.textContent = text;
      line.classList.toggle("typing", next >= 0);
      if (next >= 0) requestAnimationFrame(step);
      else typing.delete(line);
    };
    step();
  }

  return {
    note(before: UiState | null, now: UiState): void {
      const ids = arrivedIds(before?.meetings?.items, now.meetings?.items);
      if (ids.length === 0) return;
      const at = clock.now();
      ui.arrived = { ...ui.arrived, ...Object.fromEntries(ids.map((id) => [id, at])) };
      clock.setTimeout(() => {
        const rest = Object.entries(ui.arrived ?? {}).filter(
          ([id, time]) => !(ids.includes(id) && time === at),
        );
        ui.arrived = Object.fromEntries(rest);
        render();
      }, ARRIVED_MS);
    },
    afterDrawing(): void {
      if (ui.reduce) return;
      for (const line of root.querySelectorAll<HTMLElement>(".dl.stream[data-at]"))
        if (!typing.has(line)) type(line);
    },
  };
}
