import type { Page } from "../page.ts";
import { startOnce } from "./start-once.ts";

/** How long the dot of a recording takes to grow and fade once: the style sheet's `--t-pulse`. */
const PULSE_MS = 1600;

/**
 * The onboarding's card and the bar of a running meeting rise when they appear, not when their words change. The bar's
 * dot and the onboarding's picture go on from where their motion was, however often they are drawn.
 */
export function createEntrances({ root, clock }: Pick<Page, "root" | "clock">) {
  let hadOnboarding = false;
  let lastLook = "";
  let stageShown = { id: "", at: 0 };

  function riseOnce(): void {
    const card = root.querySelector(".obcard");
    if (hadOnboarding) card?.classList.add("seen");
    hadOnboarding = card !== null;
    const bar = root.querySelector(".amcap");
    const look = bar?.className.replace(/ seen\b/, "") ?? "";
    bar?.classList.toggle("seen", look === lastLook);
    lastLook = look;
  }

  return {
    afterDrawing(): void {
      riseOnce();
      const phase = -Math.round(performance.now() % PULSE_MS);
      startOnce(root.querySelector(".amdot.ldot"), { "--am-phase": `${phase}ms` });
      const stage = root.querySelector<HTMLElement>(".istage[data-intro]");
      const id = stage?.dataset.intro ?? "";
      if (id !== stageShown.id) stageShown = { id, at: clock.now() };
      startOnce(stage, { "--it": `${((stageShown.at - clock.now()) / 1000).toFixed(3)}s` });
    },
  };
}
