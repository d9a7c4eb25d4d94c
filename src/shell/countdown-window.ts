import { attempt } from "../base/attempt.ts";
import { oneOf } from "../base/one-of.ts";
import type { Desktop, DesktopWindow, Display, Rectangle } from "../desktop/index.ts";
import type { CountdownAction, CountdownInfo } from "../ui/index.ts";
import { makeFloating } from "./floating-window.ts";
import type { PageFiles } from "./page-files.ts";

export const SIZES = { pill: { width: 440, height: 58 }, card: { width: 520, height: 176 } };
const NO_DISPLAY: Rectangle = { x: 0, y: 0, width: 1440, height: 900 };
const ACTIONS: CountdownAction[] = ["cancel", "never", "ack", "copy"];

type Needs = { desktop: Pick<Desktop, "windows" | "displays">; pages: PageFiles };

/** The upper right corner, out of the way of the call. */
function countdownBounds(display: Partial<Display> | undefined, firstRun: boolean): Rectangle {
  const { x, y, width } = display?.workArea ?? display?.bounds ?? NO_DISPLAY;
  const size = firstRun ? SIZES.card : SIZES.pill;
  return { x: Math.round(x + width - size.width - 10), y: y + 4, ...size };
}

/**
 * The countdown to a detected call, and the recording notice before the very first one. The window comes without
 * taking the keyboard from the call, and nobody in the call sees it.
 */
export function createCountdownWindow({
  desktop,
  pages,
  onAction,
}: Needs & { onAction(action: CountdownAction): void }) {
  let shown: { window: DesktopWindow; info: CountdownInfo; left?: number; isLoaded?: true } | null = null;
  const boundsFor = (firstRun: boolean) =>
    countdownBounds(
      attempt(() => desktop.displays.nearest(desktop.displays.pointer())),
      firstRun,
    );

  function close(): void {
    const old = shown;
    shown = null;
    if (old && !old.window.isDestroyed()) old.window.destroy();
  }

  function show(info: CountdownInfo): void {
    close();
    const window = makeFloating({ desktop, pages }, boundsFor(info.firstRun === true));
    const mine = { window, info };
    shown = mine;
    window.page.onMessage((channel, [name]) => {
      const action = channel === "cd:action" && oneOf(ACTIONS, name);
      if (action && shown === mine) onAction(action);
    });
    window.page.on("process gone", () => window.destroy());
    void window.load(pages.countdown).then(
      () => {
        if (shown !== mine) return;
        shown.isLoaded = true;
        window.page.send("cd:show", info);
        // The count began while the page was loading.
        if (shown.left !== undefined) window.page.send("cd:tick", shown.left);
        window.showInactive();
      },
      () => {},
    );
  }

  return {
    show,
    close,
    update(secondsLeft: number): void {
      if (!shown || shown.window.isDestroyed()) return;
      if (shown.info.firstRun) {
        shown.info = { ...shown.info, firstRun: false };
        shown.window.setBounds(boundsFor(false));
      }
      shown.left = secondsLeft;
      if (shown.isLoaded) shown.window.page.send("cd:tick", secondsLeft);
    },
    /** The application whose call is being offered. */
    family: () => shown?.info.family,
  };
}
