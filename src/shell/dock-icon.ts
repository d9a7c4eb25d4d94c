import type { DesktopApp, DesktopWindow } from "../desktop/index.ts";

/**
 * On macOS the application has a Dock icon, a menu bar and a place in Command+Tab as long as one of the windows that
 * are given here is open. Answers the window.
 */
export function createDockIcon(app: Pick<DesktopApp, "setDockVisible">) {
  const open = new Set<DesktopWindow>();
  return (window: DesktopWindow): DesktopWindow => {
    open.add(window);
    app.setDockVisible(true);
    window.on("closed", () => {
      open.delete(window);
      if (open.size === 0) app.setDockVisible(false);
    });
    return window;
  };
}
