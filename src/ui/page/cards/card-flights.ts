import type { Page } from "../page.ts";
import type { Side } from "./card-answers.ts";
import { exitMs, screenSign } from "./card-rules.ts";
import type { Move } from "./motions.ts";

/** How a drag left the card. */
export type Release = { dx: number; speed: number; tilt: number };

const SOFT = "cubic-bezier(.2, .9, .3, 1.08)";
/** A card flies this far past its own width. */
const MARGIN_PX = 40;

type FlightNeeds = Pick<Page, "ui" | "changed"> & { move: Move };

const at = (x: number, degrees = 0): string => `translateX(${x}px) rotate(${degrees}deg)`;

/** The motions of a card: off to its side with the gap closing behind it, back again, or back to rest. */
export function createCardFlights({ move, ui, changed }: FlightNeeds) {
  function leave(card: HTMLElement, side: Side, rtl: boolean, release?: Release): void {
    card.classList.add("xleaving");
    card.style.pointerEvents = "none";
    changed(card);
    const { width } = card.getBoundingClientRect();
    const sign = screenSign(side, rtl);
    move(ui.reduce ? 350 : 520, (end) => {
      const flight = fly(card, width, sign, release);
      flight.onfinish = () => closeGap(card, end);
      flight.oncancel = end;
    });
  }

  function fly(card: HTMLElement, width: number, sign: 1 | -1, release?: Release): Animation {
    const rest = { easing: "ease-out", fill: "forwards" } as const;
    if (ui.reduce) return card.animate([{ opacity: 1 }, { opacity: 0 }], { ...rest, duration: 150 });
    if (!release) {
      const frames = [
        { transform: at(0), opacity: 1 },
        { transform: at(sign * 0.35 * width), opacity: 0 },
      ];
      return card.animate(frames, { ...rest, duration: 200 });
    }
    const { dx, speed, tilt } = release;
    const left = sign * (width + MARGIN_PX) - dx;
    return card.animate(
      [
        { transform: at(dx, tilt), opacity: 1 },
        { transform: at(dx + 0.6 * left, sign * 10), opacity: 1, offset: 0.6 },
        { transform: at(dx + left, sign * 12), opacity: 0 },
      ],
      { ...rest, duration: exitMs(left, speed) },
    );
  }

  function closeGap(card: HTMLElement, end: () => void): void {
    const { height, marginTop, marginBottom, paddingTop, paddingBottom, borderTopWidth } =
      getComputedStyle(card);
    card.style.overflow = "hidden";
    const from = { height, marginTop, marginBottom, paddingTop, paddingBottom, borderWidth: borderTopWidth };
    const to = Object.fromEntries(Object.keys(from).map((name) => [name, "0px"]));
    card.style.minHeight = "0";
    const closing = card.animate([from, to], {
      duration: ui.reduce ? 200 : 240,
      easing: "ease-out",
      fill: "forwards",
    });
    closing.onfinish = end;
    closing.oncancel = end;
  }

  function comeBack(card: HTMLElement, side: Side, rtl: boolean): void {
    // Its entrance belongs to the first time.
    card.classList.add("seen");
    if (ui.reduce) {
      card.animate([{ opacity: 0 }, { opacity: 1 }], { duration: 150 });
      return;
    }
    const sign = screenSign(side, rtl);
    const { width } = card.getBoundingClientRect();
    const from = { transform: at(sign * (width + MARGIN_PX), sign * 12), opacity: 0 };
    card.animate([from, { transform: at(0), opacity: 1 }], { duration: 260, easing: SOFT });
  }

  function springBack(card: HTMLElement, { dx, tilt }: Release): void {
    const ms = ui.reduce ? 150 : 320;
    const hint = card.querySelector<HTMLElement>(":scope > .xhint");
    card.style.transform = "";
    card.style.removeProperty("--xwash");
    delete card.dataset.wash;
    if (hint) {
      const fade = hint.animate([{ opacity: hint.style.opacity }, { opacity: 0 }], {
        duration: 150,
        fill: "forwards",
      });
      fade.onfinish = () => hint.remove();
    }
    move(ms, (end) => {
      const frames = [{ transform: at(dx, tilt) }, { transform: at(0) }];
      const spring = card.animate(frames, { duration: ms, easing: ui.reduce ? "ease-out" : SOFT });
      const done = () => {
        hint?.remove();
        end();
      };
      spring.onfinish = done;
      spring.oncancel = done;
    });
  }

  return { leave, comeBack, springBack };
}
