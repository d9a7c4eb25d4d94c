import { homedir, tmpdir } from "node:os";
import { join } from "node:path";

/** Where the developers' and tests' desktop finds what the packaged shell knows by itself. */
export type Folders = {
  /** The system's place for the settings of every application. */
  applicationData: string;
  downloads: string;
  temporary: string;
  trash: string;
};

export function systemFolders(environment: NodeJS.ProcessEnv): Folders {
  const home = homedir();
  const applicationData =
    process.platform === "darwin"
      ? join(home, "Library/Application Support")
      : process.platform === "win32"
        ? (environment.APPDATA ?? join(home, "AppData/Roaming"))
        : environment.XDG_CONFIG_HOME || join(home, ".config");
  return {
    applicationData,
    downloads: join(home, "Downloads"),
    temporary: tmpdir(),
    trash: join(environment.XDG_DATA_HOME || join(home, ".local/share"), "Trash"),
  };
}
