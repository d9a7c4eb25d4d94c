import type { ShownView, StoredView } from "../ui/index.ts";

type Standing = {
  /** Where the person went. */
  stored: StoredView;
  /** Somebody is signed in, or is a guest. */
  hasSession: boolean;
  /** The sign-in is asked for. */
  isAsked: boolean;
  isWelcomed: boolean;
  /** The meeting in progress here. */
  currentId: string | null;
  /** The meeting that takes no screen by itself: the person went Home during it, or was typing as it began. */
  inBackground: string | null;
  /** The window follows a meeting that another device of the account records. */
  isFollowing: boolean;
  /** The meeting that the person opened can be shown. */
  hasMinutes: boolean;
};

/**
 * The screen that shows. A recording wins over the onboarding, and so do minutes that were opened. A recording takes
 * the place of Home, unless the person went there during it or was typing as it began: then Home stays until it ends.
 */
export function shownView(standing: Standing): ShownView {
  const { stored, currentId } = standing;
  if (!standing.hasSession || standing.isAsked) return "signin";
  const takesScreen = currentId !== null && standing.inBackground !== currentId;
  const hasOpened = stored === "meeting" && standing.hasMinutes;
  if (!standing.isWelcomed && !takesScreen && !hasOpened) return "onboarding";
  if (stored === "home") return takesScreen ? "live" : "home";
  if (stored === "live") return currentId || standing.isFollowing ? "live" : "home";
  return stored === "meeting" && !standing.hasMinutes ? "home" : stored;
}
