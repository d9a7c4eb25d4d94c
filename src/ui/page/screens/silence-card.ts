import { startOnce } from "../motion/start-once.ts";
import { focusOn, type Page } from "../page.ts";

/** The seconds left at which the countdown is spoken. */
const SPOKEN = new Set([30, 10, 5, 4, 3, 2, 1]);

type Needs = Pick<Page, "root" | "state"> & {
  say(words?: string): void;
  /** Milliseconds since the newest state came. */
  sinceState(): number;
};

/** The question whether a silent meeting still goes on: asked once, counted down, and answered where it stands. */
export function createSilenceCard({ root, state, say, sinceState }: Needs) {
  /** The phase drawn last, and the seconds that were last spoken in it. */
  let was: { phase: string; said: number | null } | null = null;

  function welcome(line: HTMLElement, words: string): void {
    const isNew = was?.phase !== "welcome";
    line.classList.toggle("seen", !isNew);
    if (isNew) say(words);
    was = { phase: "welcome", said: null };
  }

  return {
    afterDrawing(): void {
      const silence = state()?.live?.silence;
      const card = root.querySelector<HTMLElement>(".silcard");
      const line = root.querySelector<HTMLElement>(".scwelcome");
      if (silence?.phase === "welcome" && line) {
        welcome(line, silence.eyebrow);
        return;
      }
      if (silence?.phase !== "asking" || !card) {
        was = null;
        return;
      }
      card.classList.toggle("seen", was?.phase === "asking");
      const ring = card.querySelector<SVGElement>(".arc");
      const { scMs, scEl } = ring?.dataset ?? {};
      startOnce(ring, {
        "--sc-dur": `${Number(scMs) || 60_000}ms`,
        "--sc-t0": `${-Math.round((Number(scEl) || 0) + sinceState())}ms`,
      });
      const left = Number(card.dataset.scLeft) || 0;
      if (was?.phase !== "asking") {
        say(silence.announceStart);
        focusOn(card.querySelector('[data-a="silence:keep"]'));
        was = { phase: "asking", said: left };
      } else if (SPOKEN.has(left) && was.said !== left) {
        say(silence.announce);
        was.said = left;
      }
    },
  };
}
