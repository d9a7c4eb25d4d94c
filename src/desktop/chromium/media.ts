import type { Media, MediaKind } from "../desktop.ts";
import type { DesktopPage } from "../window.ts";

/** The application's rules for microphone and screen, behind those that a person set in the system. */
export function createMedia() {
  const refused = new Set<MediaKind>();
  let mayUse: (page: DesktopPage, permission: string) => boolean = () => true;

  const media: Media = {
    setPermissionRule: (allows) => void (mayUse = allows),
    listScreens: async () => [{ id: "screen:1", name: "Screen" }],
    access: (kind) => (refused.has(kind) ? "denied" : "granted"),
    askForMicrophone: async () => !refused.has("microphone"),
  };

  return {
    media,
    refuse: (kind: MediaKind, no = true) => void (no ? refused.add(kind) : refused.delete(kind)),
    /** Answers why a page may not capture, or "". */
    refusal(page: DesktopPage, permission: string): string {
      const kind = permission === "display-capture" ? "screen" : "microphone";
      return !refused.has(kind) && mayUse(page, permission) ? "" : "Permission denied";
    },
  };
}
