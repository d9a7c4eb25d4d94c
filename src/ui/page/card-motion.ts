import { attempt } from "../../base/attempt.ts";
import type { Clock, Timer } from "../../base/clock.ts";
import type { Icon } from "../../cards/card-shape.ts";
import { pick } from "../../cards/card-text.ts";
import type { Language } from "../../words/language.ts";
import type { CardAnswer, CardVia, DrawnCard } from "../state/cards.ts";
import type { UiState } from "../state/ui-state.ts";
import type { WindowOs } from "../state/window-ui.ts";
import { createCardAnswers, placeOf, type Side } from "./card-answers.ts";
import { createCardFlights, type Release } from "./card-flights.ts";
import * as rules from "./card-rules.ts";
import { createMotionHold } from "./motion-hold.ts";
import type { Send } from "./page.ts";
import { hasShortcutModifier, shortcutKey } from "./physical-key.ts";
import { createSnackbar } from "./snackbar.ts";

const SAMPLES = 6;
const SWALLOW_CLICKS_MS = 400;
/** A trackpad gesture is over after this long without an event. */
const WHEEL_END_MS = 150;
/** What still comes of a swipe's momentum moves nothing. */
const MOMENTUM_MS = 600;
const MOMENTUM_MORE_MS = 200;

type CardMotionNeeds = {
  clock: Clock;
  root: HTMLElement;
  os: WindowOs;
  send: Send;
  state(): UiState | null;
  render(): void;
  /** The element no longer looks as it was drawn. */
  changed(element: HTMLElement): void;
  lang(): Language;
  reduce(): boolean;
  /** What is said after an answer, and when it could not be kept. */
  doneText(card: DrawnCard, action: string, lang: Language): string;
  notSaved(lang: Language): string;
  glyph(name: Icon, size: number): string;
};

/** A card in a hand: under the pointer, or moved by two fingers on the trackpad. */
type Drag = {
  card: HTMLElement;
  pointer: number | null;
  x: number;
  y: number;
  dx: number;
  started: boolean;
  width: number;
  rtl: boolean;
  samples: { at: number; dx: number }[];
};

const CONTROLS = "button, a, input, textarea, select, [contenteditable], summary, .xc-menu, .xc-pick";

/**
 * Answers cards at once. In one handler, with nothing awaited in between, the card is left out, flies off, Undo
 * appears, and the application hears of it; any wait would let the card flash back.
 */
export function createCardMotion(needs: CardMotionNeeds) {
  const { clock, root, send, lang, reduce } = needs;
  const answers = createCardAnswers(clock.now);
  const motions = createMotionHold({ clock, ended: drawIfStill });
  const snackbar = createSnackbar({
    clock,
    root,
    lang,
    reduce,
    pressed: () => void undo(),
    paused: (key, paused) => send("card:hold", { key, paused }),
  });
  const flights = createCardFlights({ hold: motions.hold, reduce, changed: needs.changed });
  let drag: Drag | null = null;
  let swipe: Drag | null = null;
  let swipeEnd: Timer | undefined;
  let noClicksUntil = 0;
  let quietUntil = 0;

  const busy = (): boolean => Boolean(drag?.started || swipe) || motions.running();
  function drawIfStill(): void {
    if (!busy()) needs.render();
  }

  function commit(
    element: HTMLElement | null,
    payload: CardAnswer,
    side: Side,
    via: CardVia,
    release?: Release,
  ): boolean {
    const { cardId } = payload ?? {};
    if (!cardId || answers.isHidden(cardId)) return true;
    const state = needs.state();
    const place = placeOf(state, cardId);
    const key = newKey();
    answers.hide(cardId, key);
    if (element?.isConnected) flights.leave(element, side, rtlOf(element), release);
    const isEnding = Boolean(state?.live?.ending);
    if (!isEnding)
      snackbar.show({
        cardId,
        side,
        words: place ? needs.doneText(place.card, payload.action, lang()) : "",
        undo: { key, place },
      });
    send("card:answer", { ...payload, key, via, ...(isEnding && { now: true }) });
    return true;
  }

  function undo(): boolean {
    const snack = snackbar.shown();
    if (!snack?.undo) return false;
    answers.putBack(snack.cardId, snack.side, snack.undo.place);
    snackbar.hide();
    send("card:undo", { key: snack.undo.key });
    needs.render();
    return true;
  }

  function fromState(state: UiState): void {
    const failed = answers.heed(state);
    const last = Array.isArray(state.cardFailed) ? state.cardFailed.at(-1) : undefined;
    if (failed && last)
      snackbar.show({
        cardId: last.cardId,
        side: last.side === "l" ? "l" : "t",
        words: needs.notSaved(lang()),
        undo: null,
      });
  }

  function afterRender(): void {
    for (const [id, side] of answers.takeReturns()) {
      const element = cardElement(root, id);
      if (element) flights.comeBack(element, side, rtlOf(element));
    }
    snackbar.place();
  }

  /** The card's direction is the one it is drawn in; the window's when that can't be read. */
  const rtlOf = (element: Element): boolean =>
    (attempt(() => getComputedStyle(element).direction) || (lang() === "ar" ? "rtl" : "ltr")) === "rtl";

  const swipeableAt = (target: EventTarget | null): HTMLElement | null =>
    target instanceof Element ? target.closest<HTMLElement>(".xcard[data-swipe]") : null;

  const take = (card: HTMLElement, x = 0, y = 0, pointer: number | null = null): Drag => ({
    card,
    pointer,
    x,
    y,
    dx: 0,
    started: false,
    width: card.getBoundingClientRect().width,
    rtl: rtlOf(card),
    samples: [{ at: clock.now(), dx: 0 }],
  });

  function moveTo(one: Drag, dx: number): void {
    one.dx = dx;
    one.samples = [...one.samples, { at: clock.now(), dx }].slice(-SAMPLES);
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
    card.style.transform = `translateX(${dx}px) rotate(${rules.tilt(dx, thr, reduce())}deg)`;
    const hint = hintOf(card, side);
    const opacity = rules.hintOpacity(progress);
    hint.style.opacity = String(opacity);
    hint.classList.toggle("go", progress >= 1);
    // It sits at the edge that the card moves away from, and so stays on the screen.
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
    hint.innerHTML = needs.glyph(action?.icon ?? (side === "positive" ? "check" : "close"), 15);
    hint.append(action?.label ? String(pick(action.label, lang())) : "");
    card.append(hint);
    return hint;
  }

  const cardOf = (element: HTMLElement): DrawnCard | undefined => placeOf(needs.state(), idOf(element))?.card;

  function answerSwipe(
    element: HTMLElement,
    side: rules.SwipeAnswer,
    via: CardVia,
    release?: Release,
  ): boolean {
    const card = cardOf(element);
    if (!card?.swipe) return false;
    const payload = {
      meetingId: element.dataset.mid ?? "",
      cardId: card.id,
      type: card.type,
      action: card.swipe[side].action,
    };
    return commit(element, payload, side === "positive" ? "t" : "l", via, release);
  }

  /** The card is let go: it answers, or springs back. A cancel has no speed. */
  function letGo(one: Drag, via: CardVia | null, cancelled = false): void {
    const { card, dx, width, rtl } = one;
    const [first, last] = [one.samples[0]!, one.samples.at(-1)!];
    const seconds = (last.at - first.at) / 1000;
    const speed = cancelled || seconds === 0 ? 0 : (last.dx - first.dx) / seconds;
    card.classList.remove("xdrag", "xhinting");
    const answer = cancelled ? null : rules.decide(dx, speed, width, rtl);
    const tilt = rules.tilt(dx, rules.threshold(width), reduce());
    const release = { dx, speed, tilt };
    if (answer && cardOf(card)?.swipe) {
      card.querySelector(":scope > .xhint")?.remove();
      answerSwipe(card, answer.side, via ?? answer.via, release);
    } else flights.springBack(card, release);
    drawIfStill();
  }

  function down(event: PointerEvent): void {
    if (event.pointerType === "mouse" && event.button !== 0) return;
    const card = swipeableAt(event.target);
    if (!card || drag || swipe || answers.isHidden(idOf(card))) return;
    const control = (event.target as Element).closest(CONTROLS);
    if (control && card.contains(control)) return;
    drag = take(card, event.clientX, event.clientY, event.pointerId);
  }

  function move(event: PointerEvent): void {
    if (!drag || event.pointerId !== drag.pointer) return;
    const [dx, dy] = [event.clientX - drag.x, event.clientY - drag.y];
    if (!drag.started) {
      if (rules.started(dx, dy)) begin(drag);
      else {
        if (Math.abs(dy) > 12) drag = null;
        return;
      }
    }
    event.preventDefault();
    moveTo(drag, dx);
    paint(drag);
  }

  function up(event: { pointerId?: number }, cancelled = false): void {
    const one = drag;
    if (!one || (event.pointerId !== undefined && event.pointerId !== one.pointer)) return;
    drag = null;
    if (!one.started) return;
    noClicksUntil = clock.now() + SWALLOW_CLICKS_MS;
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
    if (!swipe) {
      const card = swipeableAt(event.target);
      if (!card || !isSideways || drag || answers.isHidden(idOf(card))) return;
      swipe = take(card);
    }
    event.preventDefault();
    moveTo(swipe, swipe.dx - event.deltaX);
    if (!swipe.started && Math.abs(swipe.dx) > 12) begin(swipe);
    if (swipe.started) paint(swipe);
    clock.clearTimeout(swipeEnd);
    swipeEnd = clock.setTimeout(endSwipe, WHEEL_END_MS);
  }

  function endSwipe(): void {
    const one = swipe;
    swipe = null;
    quietUntil = clock.now() + MOMENTUM_MS;
    if (one?.started) letGo(one, "trackpad");
    else drawIfStill();
  }

  function keydown(event: KeyboardEvent): void {
    const { altKey, shiftKey, ctrlKey, metaKey } = event;
    const isUndo = shortcutKey(event) === "z" && !altKey && !shiftKey && hasShortcutModifier(event, needs.os);
    if (isUndo) {
      if (!isField(document.activeElement) && undo()) event.preventDefault();
      return;
    }
    if (altKey || shiftKey || ctrlKey || metaKey) return;
    const card = event.target as HTMLElement;
    if (!card.matches?.(".xcard[data-swipe]") || drag || swipe || answers.isHidden(idOf(card))) return;
    const side = rules.keySide(event.key, rtlOf(card));
    if (!side || !cardOf(card)?.swipe) return;
    event.preventDefault();
    const next = card.nextElementSibling as HTMLElement | null;
    answerSwipe(card, side, "key");
    if (next?.matches(".xcard[data-swipe]")) next.focus({ preventScroll: true });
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
        if (clock.now() >= noClicksUntil || !(event.target as Element).closest?.(".xcard")) return;
        event.preventDefault();
        event.stopImmediatePropagation();
      },
      early,
    );
    document.addEventListener("keydown", keydown, early);
    root.addEventListener("wheel", wheel, { passive: false });
  }

  return {
    install,
    commit,
    undo,
    fromState,
    afterRender,
    busy,
    filterState: answers.filterState,
    /** End shows an undo of its own. */
    endPressed: snackbar.hide,
    snack: snackbar.shown,
    hidden: answers.hidden,
  };
}

export type CardMotion = ReturnType<typeof createCardMotion>;

const idOf = ({ dataset }: HTMLElement): string => dataset.item ?? dataset.card ?? "";

function cardElement(root: HTMLElement, id: string): HTMLElement | null {
  const name = CSS.escape(id);
  return root.querySelector(`.xcard[data-item="${name}"], .xcard[data-card="${name}"]`);
}

const isField = (element: Element | null): boolean =>
  element instanceof HTMLElement && (element.isContentEditable || element.matches("input, textarea, select"));

function newKey(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(18));
  return btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_");
}
