import { cometPeriod } from "../../views/toolkit.ts";

/** Seconds for one turn at rest. */
const TURN_S = cometPeriod();

/**
 * The arc around the record button turns faster the louder it is. It goes on from where it stands: a new speed, or
 * a button drawn anew, must not make it jump.
 */
export function createRecordArc(root: Element, now: () => number) {
  let turn = 0;
  let at = now();
  let period = TURN_S;
  const known = new WeakMap<Element, number>();
  return {
    afterDrawing(): void {
      turn = (turn + (now() - at) / 1000 / period) % 1;
      at = now();
      for (const button of root.querySelectorAll<HTMLElement>(".rbtn.recording")) {
        period = Number.parseFloat(button.style.getPropertyValue("--rb-turn")) || TURN_S;
        const arc = button.querySelector(".rb-spin");
        if (!arc || known.get(arc) === period) continue;
        known.set(arc, period);
        for (const motion of arc.getAnimations()) motion.currentTime = turn * period * 1000;
      }
    },
  };
}
