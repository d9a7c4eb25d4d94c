import { OB_ORDER } from "../../views/onboarding-draft.ts";
import { COPY_STEP } from "../../views/onboarding-words.ts";
import { startOnce } from "../motion/start-once.ts";
import type { Page } from "../page.ts";

/** The server's words must begin within this time, or the step types its own. */
const FIRST_WORDS_MS = 4000;
/** When the server's words stop in the middle for this long, the step shows its own. */
const STALL_MS = 1500;
/** How long after its last word a step counts as shown. */
const PLAYED_MS: Record<string, (after: number) => number> = {
  type: (after) => after + 900,
  reveal: () => 1200,
  still: () => 0,
};

type Needs = Pick<Page, "root" | "ui" | "clock" | "timers" | "send" | "render">;

/** Asks the server once for the words of each onboarding step, and ends the wait for them when none come. */
export function createOnboardingCopy({ root, ui, clock, timers, send, render }: Needs) {
  const box = () => root.querySelector<HTMLElement>(".obbody[data-mode]");
  const keyOf = ({ dataset }: HTMLElement) => `${dataset.step}|${dataset.lang}`;
  const lookOf = (words: HTMLElement) => [keyOf(words), words.dataset.mode, words.dataset.len].join();

  /** Marks the step as given up, unless the server's words have gone on by then. */
  function giveUpAfter(ms: number, timer: string, mark: "fell" | "cut"): void {
    const { ob } = ui;
    const look = lookOf(box()!);
    timers.set(timer, ms, () => {
      const now = box();
      if (!ob || ui.ob !== ob || !now || lookOf(now) !== look) return;
      ob[mark] = { ...ob[mark], [OB_ORDER[ob.step]!]: true };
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
        if (mode === "think") giveUpAfter(FIRST_WORDS_MS, `copy ${key}`, "fell");
      }

      if (mode !== "stream") timers.clear(`stall ${key}`);
      else if (ob.wait?.[key]?.len !== (Number(len) || 0)) {
        ob.wait = { ...ob.wait, [key]: { len: Number(len) || 0 } };
        giveUpAfter(STALL_MS, `stall ${key}`, "cut");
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
