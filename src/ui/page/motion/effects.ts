import type { Page } from "../page.ts";

const QUICK_MS = 240;
const EASE = "cubic-bezier(.2, .8, .2, 1)";

/**
 * Small motions in the places that the views keep for them. Each plays once, to show where a thing came from, and
 * then rests: what keeps moving is a recording's own clock. Without this the places show their still marks.
 */
export function createEffects({ root, ui }: Pick<Page, "root" | "ui">) {
  /** By place: the news for which it last played. */
  const played = new Map<string, string>();
  const follows = new WeakMap<HTMLElement, { target: Element; box: DOMRect }>();

  /** True when this place hasn't played for this yet. */
  function isNews({ dataset }: HTMLElement, what = "1"): boolean {
    const key = dataset.fxKey ?? "";
    const before = played.get(key);
    played.set(key, what);
    // Some places play only for a change, and not as they first appear.
    return before === undefined ? dataset.play !== "change" : before !== what;
  }

  const effects: Record<string, (place: HTMLElement) => void> = {
    /** A kind's mark pops up with its card. */
    bot: (place) => {
      if (isNews(place))
        play(place.firstElementChild, [
          { scale: 0.4, opacity: 0 },
          { scale: 1, opacity: 1 },
        ]);
    },
    /** A ring closes round what now waits or is about to be typed. */
    beam: (place) => {
      if (isNews(place))
        play(place.firstElementChild, [
          { scale: 1.03, opacity: 0 },
          { scale: 1, opacity: 1 },
        ]);
    },
    /** A wash runs over what has changed. */
    wave: (place) => {
      if (!isNews(place, place.dataset.trigger)) return;
      const rtl = getComputedStyle(place).direction === "rtl";
      const start = rtl ? "0 0 0 100%" : "0 100% 0 0";
      const from = { vertical: "100% 0 0", center: "50%" }[place.dataset.type ?? ""] ?? start;
      passing(place, [
        { clipPath: `inset(${from})`, opacity: 1 },
        { clipPath: "inset(0)", opacity: 1, offset: 0.6 },
        { clipPath: "inset(0)", opacity: 0 },
      ]);
    },
    /** The loudness of the voices, where it is known. */
    voice: (place) => {
      const level = Number(place.dataset.level);
      if (place.dataset.level === undefined || !Number.isFinite(level)) return;
      const before = Number(played.get(place.dataset.fxKey ?? "")) || 0;
      played.set(place.dataset.fxKey ?? "", String(level));
      const line = mark(place, "fxlevel");
      const wide = (share: number) => ({ transform: `scaleX(${share})` });
      line.style.transform = wide(level).transform;
      play(line, [wide(before), wide(level)]);
    },
    /** The first decision catches the light once. */
    metal: (place) => {
      if (isNews(place)) passing(place, [{ opacity: 0 }, { opacity: 1, offset: 0.4 }, { opacity: 0 }]);
    },
  };

  const play = (element: Element | null, frames: Keyframe[]) =>
    ui.reduce ? undefined : element?.animate(frames, { duration: QUICK_MS, easing: EASE });

  function mark(place: HTMLElement, name: string): HTMLElement {
    const made = document.createElement("i");
    made.className = name;
    place.append(made);
    return made;
  }

  /** A mark that is there only while it moves. */
  function passing(place: HTMLElement, frames: Keyframe[]): void {
    if (ui.reduce) return;
    const made = mark(place, "fxwash");
    const motion = play(made, frames);
    if (motion) motion.onfinish = () => made.remove();
    else made.remove();
  }

  /** The mark of the chosen place glides there from the one before. */
  function slide(place: HTMLElement): void {
    const around = place.parentElement;
    const target = around?.querySelector(place.dataset.on || '[aria-pressed="true"]');
    const before = follows.get(place);
    if (!around || !target || before?.target === target) return;
    const box = target.getBoundingClientRect();
    follows.set(place, { target, box });
    if (!before || !box.width || ui.reduce) return;
    const home = place.getBoundingClientRect();
    const at = ({ x, y, width, height }: DOMRect) => ({
      transform: `translate(${x - home.x}px, ${y - home.y}px)`,
      width: `${width}px`,
      height: `${height}px`,
    });
    const made = mark(place, "fxslide");
    made.style.background = place.dataset.fill ?? "";
    const motion = play(made, [at(before.box), at(box)]);
    if (motion) motion.onfinish = () => made.remove();
  }

  return {
    afterDrawing(created: Element[]): void {
      for (const top of created) {
        const places = [...top.querySelectorAll<HTMLElement>("[data-fx]")];
        if (top instanceof HTMLElement && top.dataset.fx !== undefined) places.push(top);
        for (const place of places) {
          // Decoration is never a stop for the keyboard.
          place.inert = true;
          const effect = effects[place.dataset.fx ?? ""];
          if (effect && Object.hasOwn(effects, place.dataset.fx!)) effect(place);
        }
      }
      for (const place of root.querySelectorAll<HTMLElement>('[data-fx="slide"]')) slide(place);
    },
  };
}
