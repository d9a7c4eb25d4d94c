import type { MeetingListRow } from "../record/index.ts";
import type { AppConfig } from "./app-config.ts";

export type FolderSettings = Pick<AppConfig, "meetingsDir" | "chosenDirs"> &
  Partial<Pick<AppConfig, "server">>;

/** Without an account it is still who was here last. */
const here = ({ server }: FolderSettings) => server?.account ?? server?.lastHere;

/**
 * Where a meeting is saved; without one, the next. Several people may use this computer, and each chooses for their
 * own. What belongs to nobody yet, or to a guest, goes with whoever is here.
 */
export function meetingsFolder(settings: FolderSettings, meeting?: Pick<MeetingListRow, "server">): string {
  const { user, guest } = meeting?.server ?? {};
  const owner = user && !guest ? user : here(settings);
  return (owner && settings.chosenDirs?.[owner]) || settings.meetingsDir;
}

export function chooseMeetingsFolder(settings: FolderSettings, folder: string): void {
  const person = here(settings);
  if (person) settings.chosenDirs = { ...settings.chosenDirs, [person]: folder };
  else settings.meetingsDir = folder;
}
