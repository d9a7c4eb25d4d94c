import { attempt } from "../../../base/attempt.ts";
import type { Timer } from "../../../base/clock.ts";
import { pick } from "../../../cards/card-text.ts";
import type { CardVia, DrawnCard } from "../../state/cards.ts";
import { glyph } from "../../views/card-glyph.ts";
import { closestTo, type Page } from "../page.ts";
import type { Release } from "./card-flights.ts";
import * as rules from "./card-rules.ts";

/** The last moves, from which the speed at the release is taken. */
const SAMPLES = 6;
/** For so long after a drag a click belongs to it. */
const SWALLOW_CLICKS_MS = 400;
/** A card that stood still for this long before it was let go isn't flung. */
const STILL_MS = 200;
/** A trackpad gesture is over after this long without an event. */
const WHEEL_END_MS = 150;
/** After a gesture the trackpad goes on sending events, which answer no other card. */
const MOMENTUM_MS = 600;
const MOMENTUM_MORE_MS = 200;

/** A card that is moved by the pointer, or by two fingers on the trackpad. */
type Drag = {
  card: HTMLElement;
  pointer: number | null;
  x: number;
  y: number;
  dx: number;
  started: boolean;
  width: number;
  rtl: boolean;
  /** `at` is when the event happened, not when it was handed over: a busy computer hands over several at once. */
  samples: { at: number; dx: number }[];
};

const CONTROLS = "button, a, input, textarea, select, [contenteditable], summary, .xc-menu, .xc-pick";

type CardDragNeeds = Pick<Page, "clock" | "root" | "ui"> & {
  rtlOf(element: Element): boolean;
  /** The card behind an element, while it is there to be answered. */
  cardOf(element: HTMLElement): DrawnCard | undefined;
  answer(element: HTMLElement, side: rules.SwipeAnswer, via: CardVia, release: Release): void;
  springBack(element: HTMLElement, release: Release): void;
  /** The card is let go: what waited for it may go on. */
  ended(): void;
};

/** A card follows a pointer or two fingers sideways, says what letting it go would answer, and is let go. */
export function createCardDrag(needs: CardDragNeeds) {
  const { clock, root, ui, rtlOf, cardOf } = needs;
  let drag: Drag | null = null;
  let swipe: Drag | null = null;
  let swipeEnd: Timer | undefined;
  let noClicksUntil = 0;
  let quietUntil = 0;

  const swipeableAt = (target: EventTarget | null) => closestTo(target, ".xcard[data-swipe]");

  const take = (card: HTMLElement, at: number, x = 0, y = 0, pointer: number | null = null): Drag => ({
    card,
    pointer,
    x,
    y,
    dx: 0,
    started: false,
    width: card.getBoundingClientRect().width,
    rtl: rtlOf(card),
    samples: [{ at, dx: 0 }],
  });

  function moveTo(one: Drag, dx: number, at: number): void {
    one.dx = dx;
    one.samples = [...one.samples, { at, dx }].slice(-SAMPLES);
  }

  function begin(one: Drag): void {
    one.started = true;
    one.card.classList.add("xdrag");
    const { pointer } = one;
    if (pointer !== null) attempt(() => one.card.setPointerCapture(pointer));
  }

  function paint(one: Drag): void {
    const { card, dx, rtl, width } = one;
    const way = rules.towardTrailing(dx, rtl);
    const side = way >= 0 ? "positive" : "negative";
    const thr = rules.threshold(width);
    const progress = Math.abs(way) / thr;
    card.style.transform = `translateX(${dx}px) rotate(${rules.tilt(dx, thr, ui.reduce)}deg)`;
    const hint = hintOf(card, side);
    const opacity = rules.hintOpacity(progress);
    hint.style.opacity = String(opacity);
    hint.classList.toggle("go", progress >= 1);
    // The hint sits at the edge that the card moves away from, and so stays on the screen.
    hint.classList.toggle("atl", dx > 0);
    hint.classList.toggle("atr", dx <= 0);
    card.style.setProperty("--xwash", String(rules.washAlpha(progress)));
    card.dataset.wash = side;
    card.classList.toggle("xhinting", opacity > 0);
  }

  /** Says beside the card what letting it go here would answer. */
  function hintOf(card: HTMLElement, side: rules.SwipeAnswer): HTMLElement {
    const name = side === "positive" ? "pos" : "neg";
    const there = card.querySelector<HTMLElement>(":scope > .xhint");
    if (there?.classList.contains(name)) return there;
    there?.remove();
    const drawn = cardOf(card);
    const action = drawn?.actions.find(({ id }) => id === drawn.swipe?.[side].action);
    const hint = document.createElement("span");
    hint.className = `xhint ${name}`;
    hint.setAttribute("aria-hidden", "true");
    hint.innerHTML = glyph(action?.icon ?? (side === "positive" ? "check" : "close"), "", 14);
    hint.append(action?.label ? pick(action.label, ui.lang) : "");
    card.append(hint);
    return hint;
  }

  /** The card is let go: it answers, or springs back. A cancel has no speed. */
  function letGo(one: Drag, via: CardVia | null, cancelled = false): void {
    const { card, dx, width, rtl } = one;
    const [first, last] = [one.samples[0]!, one.samples.at(-1)!];
    const seconds = (last.at - first.at) / 1000;
    const speed = cancelled || seconds === 0 ? 0 : (last.dx - first.dx) / seconds;
    card.classList.remove("xdrag", "xhinting");
    const answer = cancelled ? null : rules.decide(dx, speed, width, rtl);
    const tilt = rules.tilt(dx, rules.threshold(width), ui.reduce);
    const release = { dx, speed, tilt };
    if (answer && cardOf(card)?.swipe) {
      card.querySelector(":scope > .xhint")?.remove();
      needs.answer(card, answer.side, via ?? answer.via, release);
    } else needs.springBack(card, release);
    needs.ended();
  }

  function down(event: PointerEvent): void {
    if (event.pointerType === "mouse" && event.button !== 0) return;
    const card = swipeableAt(event.target);
    if (!card || drag || swipe || !cardOf(card)) return;
    const control = closestTo(event.target, CONTROLS);
    if (control && card.contains(control)) return;
    // The browser would drag marked text instead.
    getSelection()?.removeAllRanges();
    drag = take(card, event.timeStamp, event.clientX, event.clientY, event.pointerId);
  }

  function move(event: PointerEvent): void {
    if (!drag || event.pointerId !== drag.pointer) return;
    const [dx, dy] = [event.clientX - drag.x, event.clientY - drag.y];
    if (!drag.started) {
      if (rules.started(dx, dy)) begin(drag);
      else {
        if (Math.abs(dy) > rules.SLACK_PX) drag = null;
        return;
      }
    }
    event.preventDefault();
    moveTo(drag, dx, event.timeStamp);
    paint(drag);
  }

  function up(event: { pointerId?: number; timeStamp?: number }, cancelled = false): void {
    const one = drag;
    if (!one || (event.pointerId !== undefined && event.pointerId !== one.pointer)) return;
    drag = null;
    if (!one.started) return;
    noClicksUntil = clock.now() + SWALLOW_CLICKS_MS;
    const last = one.samples.at(-1)!;
    if ((event.timeStamp ?? 0) - last.at > STILL_MS) one.samples = [last];
    letGo(one, null, cancelled);
  }

  function wheel(event: WheelEvent): void {
    const isSideways = Math.abs(event.deltaX) > Math.abs(event.deltaY);
    const now = clock.now();
    if (!swipe && now < quietUntil) {
      if (!isSideways) return;
      event.preventDefault();
      quietUntil = Math.max(quietUntil, now + MOMENTUM_MORE_MS);
      return;
    }
    if (swipe && !swipe.started && !isSideways) {
      // The scroll began a little askew, and goes up or down after all.
      clock.clearTimeout(swipeEnd);
      swipe = null;
      needs.ended();
      return;
    }
    if (!swipe) {
      const card = swipeableAt(event.target);
      if (!card || !isSideways || drag || !cardOf(card)) return;
      swipe = take(card, event.timeStamp);
    }
    event.preventDefault();
    moveTo(swipe, swipe.dx - event.deltaX, event.timeStamp);
    if (!swipe.started && Math.abs(swipe.dx) > rules.SLACK_PX) begin(swipe);
    if (swipe.started) paint(swipe);
    clock.clearTimeout(swipeEnd);
    swipeEnd = clock.setTimeout(endSwipe, WHEEL_END_MS);
  }

  function endSwipe(): void {
    const one = swipe;
    swipe = null;
    quietUntil = clock.now() + MOMENTUM_MS;
    if (one?.started) letGo(one, "trackpad");
    else needs.ended();
  }

  function install(): void {
    const early = { capture: true };
    document.addEventListener("pointerdown", down, early);
    document.addEventListener("pointermove", move, { capture: true, passive: false });
    document.addEventListener("pointerup", (event) => up(event), early);
    // A release outside the window may never come; the card must not hold the page for good.
    document.addEventListener("pointercancel", (event) => up(event, true), early);
    document.addEventListener("lostpointercapture", (event) => up(event, true), early);
    addEventListener("blur", () => up({}, true));
    document.addEventListener(
      "click",
      (event) => {
        // The click that ends a drag presses nothing.
        if (clock.now() >= noClicksUntil || !closestTo(event.target, ".xcard")) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      early,
    );
    root.addEventListener("wheel", wheel, { passive: false });
  }

  return { install, holds: () => Boolean(drag?.started || swipe) };
}
