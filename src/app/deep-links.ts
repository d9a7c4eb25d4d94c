import { attempt } from "../base/attempt.ts";
import type { DesktopApp } from "../desktop/index.ts";

/** Links that begin so open this application, from a mail or a web page. */
export const SCHEME = "quorvane:";

/** All that a link can ask for. Its path, query and the rest are never read: the account gets its shares at sign-in. */
export type DeepLink = { kind: "shared" | "show" };

export function parse(raw: unknown): DeepLink | null {
  if (typeof raw !== "string" || raw.length > 2048) return null;
  const url = attempt(() => new URL(raw.trim()));
  if (url?.protocol !== SCHEME) return null;
  const isShared = url.host.toLowerCase() === "shared" && !url.username && !url.password;
  return { kind: isShared ? "shared" : "show" };
}

/** The first link of a command line. */
export function fromArgv(argv: unknown): DeepLink | null {
  if (!Array.isArray(argv)) return null;
  for (const word of argv) {
    const link = typeof word === "string" && word.toLowerCase().startsWith(SCHEME) ? parse(word) : null;
    if (link) return link;
  }
  return null;
}

/** The registration is the person's, not the run's: a developer's run would take the installed application's links. */
export function registerScheme(
  app: Pick<DesktopApp, "handlesScheme" | "handleScheme">,
  release: unknown,
): "already" | "registered" | "failed" | "skipped" {
  if (release !== true) return "skipped";
  const scheme = SCHEME.slice(0, -1);
  if (attempt(() => app.handlesScheme(scheme))) return "already";
  return attempt(() => app.handleScheme(scheme)) ? "registered" : "failed";
}

type LinkDoors = {
  /** Opens the app window on Home; false when there is none. */
  openHome(): boolean;
  /** Shows in that window what others shared. */
  showShared(): unknown;
  showMainWindow(): boolean;
};

export function openDeepLink(link: DeepLink | null, doors: LinkDoors): boolean {
  if (!link) return false;
  if (!attempt(() => doors.openHome())) return doors.showMainWindow();
  if (link.kind === "shared") Promise.resolve(attempt(() => doors.showShared())).catch(() => {});
  return true;
}
