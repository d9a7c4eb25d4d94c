import type { ShownView, StoredView } from "../ui/index.ts";

type Standing = {
  /** Where the person went. */
  stored: StoredView;
  hasSession: boolean;
  /** The server is still asked who is here. */
  isOpening: boolean;
  /** The sign-in is asked for. */
  isAsked: boolean;
  isWelcomed: boolean;
  /** The meeting in progress here. */
  currentId: string | null;
  /** The meeting during which the person went Home. */
  homeDuring: string | null;
  isFollowing: boolean;
  hasMinutes: boolean;
};

/**
 * The screen that shows. A recording wins over the welcome; and it opens on its own screen, unless the person went
 * Home meanwhile, which then holds for the rest of it.
 */
export function shownView(standing: Standing): ShownView {
  const { stored, currentId } = standing;
  if (!standing.hasSession && standing.isOpening && !standing.isAsked) return "opening";
  if (!standing.hasSession || standing.isAsked) return "signin";
  if (!standing.isWelcomed && !currentId) return "onboarding";
  if (stored === "home") return currentId && standing.homeDuring !== currentId ? "live" : "home";
  if (stored === "live") return currentId || standing.isFollowing ? "live" : "home";
  return stored === "meeting" && !standing.hasMinutes ? "home" : stored;
}
