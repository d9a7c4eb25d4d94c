import type { Desktop, DesktopWindow } from "../desktop/index.ts";
import { type PageFiles, pageOptions } from "./page-files.ts";

type Needs = { desktop: Pick<Desktop, "windows">; pages: PageFiles };

/**
 * A small window over everything else, also over full-screen programs. It never takes the keyboard, no screen
 * share sees it, and around its pill one sees what lies below.
 */
export function makeFloating(
  { desktop, pages }: Needs,
  size: { width: number; height: number; x?: number; y?: number },
): DesktopWindow {
  const window = desktop.windows.create({
    ...size,
    hidden: true,
    frameless: true,
    transparent: true,
    resizable: false,
    shadow: false,
    alwaysOnTop: true,
    focusable: false,
    skipTaskbar: true,
    page: pageOptions(pages),
  });
  window.excludeFromCapture(true);
  window.setAlwaysOnTop(true, "screen-saver");
  window.setOnEveryDesktop(true, { overFullScreen: true });
  return window;
}
