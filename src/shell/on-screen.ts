import type { DesktopWindow } from "../desktop/index.ts";

/** The person could see it, as far as the system knows. */
export const isOnScreen = (window: DesktopWindow | null): boolean =>
  window !== null && !window.isDestroyed() && window.isVisible() && !window.isMinimized();

/** The person looks at it: no other program can lie over it. */
export const isInFront = (window: DesktopWindow | null): boolean =>
  isOnScreen(window) && window?.isFocused() === true;
