/*
 * Rewrites clock texts between drawings, straight in the page and without `render`. The followed
 * meeting on the live screen is reckoned from the state, while `data-live-clock` elements carry
 * their own phase, elapsed time and reference time. Both use the same `now` within a tick.
 */
import { elapsed } from "../../../words/meetings-in-progress.ts";
import { followElapsed } from "../../views/follow-clock.ts";
import { clock as clockText } from "../../views/toolkit.ts";
import type { Page } from "../page.ts";

/** Clocks of meetings that other devices record go on every second by themselves; only their own text changes. */
export function startRunningClocks({ root, clock, state }: Pick<Page, "root" | "clock" | "state">): void {
  const write = (element: Element, text: string) => {
    if (element.textContent !== text) element.textContent = text;
  };
  clock.setInterval(() => {
    const now = clock.now();
    const { view, live } = state() ?? {};
    if (view === "live" && live && "follower" in live && live.follower.ticking) {
      const text = clockText(followElapsed(live.elapsed, live.follower, now));
      for (const element of root.querySelectorAll("[data-follow-clock], .liverow.following .clock"))
        write(element, text);
    }
    for (const element of root.querySelectorAll<HTMLElement>("[data-live-clock]")) {
      // The attributes are read again at each tick, so a redrawn row counts from its new values.
      const { ph, el, at } = element.dataset;
      const row = { phase: ph, elapsed: Number(el) || 0, at: Number(at) || 0 };
      write(element, clockText(elapsed(row, now)));
    }
  }, 1000);
}
