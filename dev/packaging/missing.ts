import { existsSync } from "node:fs";
import { join } from "node:path";

export type System = "mac" | "win";
type Wanted = { there: boolean; name: string; without: string };

const SPEECH = "No meeting becomes text on the computer itself.";
const OPENMP = "Build it with OpenMP: without that it is slow exactly while a call runs.";

/** What only the other system can run. */
export const FOREIGN: Record<System, string[]> = {
  mac: ["helper/win", "engine/whisper-server.exe"],
  win: ["helper/shiftkey", "helper/calldetect", "engine/whisper-server"],
};

/** What doesn't come with the sources, with what the application can't do without it. */
export function missingPieces(root: string, system: System, env: NodeJS.ProcessEnv): string[] {
  const file = (path: string, without: string): Wanted => ({
    there: existsSync(join(root, path)),
    name: path,
    without,
  });
  const setting = (names: string[], name: string, without: string): Wanted => ({
    there: names.some((one) => env[one]),
    name: `${name} (${names.join(" or ")})`,
    without,
  });
  const own: Record<System, Wanted[]> = {
    mac: [
      file("engine/whisper-server", `${SPEECH} ${OPENMP}`),
      file("helper/shiftkey", "A double tap of Right Shift rewrites nothing."),
      file("helper/calldetect", "Calls are not noticed: every recording is started by hand."),
      setting(
        ["CSC_LINK", "CSC_NAME"],
        "A Developer ID certificate",
        "macOS warns of the application, and it can't update itself.",
      ),
      setting(
        ["APPLE_API_KEY", "APPLE_ID", "APPLE_KEYCHAIN_PROFILE"],
        "The notary's account",
        "macOS doesn't open what was downloaded, and no installed copy updates to it.",
      ),
    ],
    win: [
      file("engine/whisper-server.exe", `${SPEECH} ${OPENMP}`),
      file("helper/win/shiftkey.ps1", "Text is rewritten by way of the clipboard only."),
      file("helper/win/calldetect.ps1", "Calls are not noticed: every recording is started by hand."),
      setting(
        ["WIN_CSC_LINK", "CSC_LINK"],
        "A code signing certificate",
        "Windows warns of the installer, and the application can't update itself.",
      ),
    ],
  };
  const both = [
    file(
      "config/build-settings.ts",
      "The host names and the Windows publisher are examples: nobody can sign in, and no copy updates itself.",
    ),
    file("config/build-config.json", "Nobody can sign in with Google."),
  ];
  return [...own[system], ...both]
    .filter(({ there }) => !there)
    .map(({ name, without }) => `${name}: ${without}`);
}
