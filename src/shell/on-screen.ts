import type { DesktopWindow } from "../desktop/index.ts";

/** The person could see it, as far as the system knows. */
export const isOnScreen = (window: DesktopWindow | null): boolean =>
  window !== null && !window.isDestroyed() && window.isVisible() && !window.isMinimized();
