import type { Page } from "../page.ts";
import { startOnce } from "./start-once.ts";

/** Some things enter when they come and not when their words change, and some move on from where they were. */
export function createEntrances({ root, clock }: Pick<Page, "root" | "clock">) {
  let hadOnboarding = false;
  let capsule = "";
  let stageShown = { id: "", at: 0 };

  function riseOnce(): void {
    const card = root.querySelector(".obcard");
    if (hadOnboarding) card?.classList.add("seen");
    hadOnboarding = card !== null;
    const live = root.querySelector(".amcap");
    const look = live?.className.replace(/ seen\b/, "") ?? "";
    live?.classList.toggle("seen", look === capsule);
    capsule = look;
  }

  return {
    afterDrawing(): void {
      riseOnce();
      const phase = -Math.round(performance.now() % 1600);
      startOnce(root.querySelector(".amdot.ldot"), { "--am-phase": `${phase}ms` });
      const stage = root.querySelector<HTMLElement>(".istage[data-intro]");
      const id = stage?.dataset.intro ?? "";
      if (id !== stageShown.id) stageShown = { id, at: clock.now() };
      startOnce(stage, { "--it": `${((stageShown.at - clock.now()) / 1000).toFixed(3)}s` });
    },
  };
}
