import type { OnboardingDraft } from "../../state/window-ui.ts";
import { OB_ORDER } from "../../views/onboarding-draft.ts";
import { COPY_STEP } from "../../views/onboarding-words.ts";
import { startOnce } from "../motion/start-once.ts";
import type { Page } from "../page.ts";

/** The server's words must begin within this time, or the step types its own. */
const FIRST_WORDS_MS = 4000;
/** Words that stop in the middle for this long are not waited for. */
const STALL_MS = 1500;
/** How long after its last word a step counts as shown. */
const PLAYED_MS: Record<string, (after: number) => number> = {
  type: (after) => after + 900,
  reveal: () => 1200,
  still: () => 0,
};

type Needs = Pick<Page, "root" | "ui" | "clock" | "timers" | "send" | "render">;

/** Asks for the words of each onboarding step, once, and sees that the step never waits for them in vain. */
export function createOnboardingCopy({ root, ui, clock, timers, send, render }: Needs) {
  const box = () => root.querySelector<HTMLElement>(".obbody[data-mode]");
  const keyOf = ({ dataset }: HTMLElement) => `${dataset.step}|${dataset.lang}`;
  /** Marks the step when its words still stand as they did. */
  function giveUpAfter(
    name: string,
    ms: number,
    { ob, key, mode, len }: { ob: OnboardingDraft; key: string; mode: string; len?: string | undefined },
    mark: "fell" | "cut",
    step: string,
  ): void {
    timers.set(name, ms, () => {
      const now = box();
      if (ui.ob !== ob || now?.dataset.mode !== mode || keyOf(now) !== key) return;
      if (len !== undefined && now.dataset.len !== len) return;
      ob[mark] = { ...ob[mark], [step]: true };
      render();
    });
  }

  return {
    afterDrawing(): void {
      const { ob } = ui;
      const words = box();
      if (!ob || !words) return;
      const { mode = "", len, after, own } = words.dataset;
      const key = keyOf(words);
      const step = OB_ORDER[ob.step]!;

      if (!ob.req?.[key] && own === undefined) {
        ob.req = { ...ob.req, [key]: true };
        send("onboarding:copy", { step: COPY_STEP[step], lang: ui.lang });
        giveUpAfter(`copy ${key}`, FIRST_WORDS_MS, { ob, key, mode: "think" }, "fell", step);
      }

      if (mode !== "stream") timers.clear(`stall ${key}`);
      else if (ob.wait?.[key]?.len !== (Number(len) || 0)) {
        ob.wait = { ...ob.wait, [key]: { len: Number(len) || 0 } };
        giveUpAfter(`stall ${key}`, STALL_MS, { ob, key, mode, len: len ?? "" }, "cut", step);
      }

      const shown = `${step}|${mode}`;
      const now = clock.now();
      ob.t0 = { [shown]: now, ...ob.t0 };
      startOnce(words, {
        "--t0": String(-Math.round(now - ob.t0[shown]!)),
        ...(after !== undefined && { "--after": after }),
      });
      for (const piece of words.querySelectorAll<HTMLElement>("[data-d]"))
        startOnce(piece, { "--d": piece.dataset.d ?? "0", "--w": piece.dataset.w || "20" });

      const wait = PLAYED_MS[mode]?.(Number(after) || 0);
      if (wait === undefined || ob.played[step] || timers.has(`played ${step}`)) return;
      const played = () => void (ob.played[step] = true);
      if (wait === 0) played();
      else timers.set(`played ${step}`, wait, played);
    },
  };
}
