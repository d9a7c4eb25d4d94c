import type { Clock, Timer } from "../base/clock.ts";
import type { Desktop, DesktopWindow } from "../desktop/index.ts";
import type { OverlayView } from "../ui/index.ts";
import { makeFloating } from "./floating-window.ts";
import type { PageFiles } from "./page-files.ts";

type NoticePillDeps = {
  desktop: Pick<Desktop, "windows" | "displays">;
  clock: Clock;
  pages: PageFiles;
};

const SIZE = { width: 500, height: 280 };
const EXIT_MS = 260;
const FLASH_MS = 2500;

/** The small floating line at the top of the screen. It takes no clicks and no focus, and no screen share sees it. */
export function createNoticePill({ desktop, clock, pages }: NoticePillDeps) {
  let view: OverlayView = { state: "idle", error: "" };
  let window: DesktopWindow | null = null;
  /** The next step of a hide: first the page fades, then the window goes. */
  let hiding: Timer | undefined;

  function make(): DesktopWindow {
    if (window && !window.isDestroyed() && !window.page.isDestroyed()) return window;
    if (window && !window.isDestroyed()) window.destroy();
    const made = makeFloating({ desktop, pages }, SIZE);
    made.setClickThrough(true);
    made.page.on("process gone", () => {
      if (!made.isDestroyed()) made.destroy();
    });
    made.page.on("loaded", () => made.page.send("view", view));
    void made.load(pages.notice).catch(() => {});
    window = made;
    return made;
  }

  function setView(change: Partial<OverlayView>): void {
    view = { ...view, ...change };
    make().page.send("view", view);
  }

  function show(): void {
    clock.clearTimeout(hiding);
    const pill = make();
    const { bounds, workArea } = desktop.displays.nearest(desktop.displays.pointer());
    pill.setBounds({ x: Math.round(bounds.x + (bounds.width - SIZE.width) / 2), y: workArea.y + 4, ...SIZE });
    pill.showInactive();
  }

  function hide(ms = 0): void {
    clock.clearTimeout(hiding);
    hiding = clock.setTimeout(() => {
      make().page.send("view", { ...view, state: "hiding" });
      hiding = clock.setTimeout(() => {
        window?.hide();
        view = { ...view, state: "idle" };
      }, EXIT_MS);
    }, ms);
  }

  return {
    make,
    setView,
    showOverlay: show,
    hideOverlay: hide,
    /** A short notice. */
    flash(text: string, ms = FLASH_MS): void {
      setView({ state: "error", error: text });
      show();
      hide(ms);
    },
    /** Its page has changed on the disk. */
    reload: () => make().page.reload(),
    /** A rewrite is under way; the application must not restart now. */
    isWriting: () => view.state === "session" && view.kind === "work",
  };
}

export type NoticePill = ReturnType<typeof createNoticePill>;
