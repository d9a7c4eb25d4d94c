import { spawnSync } from "node:child_process";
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

/** A certificate is named in the environment, or lies in the keychain of macOS, where the tool finds it by itself. */
export function canSign(system: System, env: NodeJS.ProcessEnv): boolean {
  if (env.CSC_LINK || (system === "mac" ? env.CSC_NAME : env.WIN_CSC_LINK)) return true;
  if (system !== "mac") return false;
  const { stdout } = spawnSync("security", ["find-identity", "-v", "-p", "codesigning"], {
    encoding: "utf8",
  });
  return String(stdout).includes("Developer ID Application");
}

/** What doesn't come with the sources, with what the application can't do without it. */
export function missingPieces(root: string, system: System, env: NodeJS.ProcessEnv): string[] {
  const file = (path: string, without: string): Wanted => ({
    there: existsSync(join(root, path)),
    name: path,
    without,
  });
  const notary = ["APPLE_API_KEY", "APPLE_ID", "APPLE_KEYCHAIN_PROFILE"];
  const own: Record<System, Wanted[]> = {
    mac: [
      file("engine/whisper-server", `${SPEECH} ${OPENMP}`),
      file("helper/shiftkey", "A double tap of Right Shift rewrites nothing."),
      file("helper/calldetect", "Calls are not noticed: every recording is started by hand."),
      {
        there: canSign(system, env),
        name: "A Developer ID certificate (in the keychain, or CSC_LINK)",
        without: "macOS warns of the application, and it can't update itself.",
      },
      {
        there: notary.some((name) => env[name]),
        name: `The notary's account (${notary.join(" or ")})`,
        without: "macOS doesn't open what was downloaded, and no installed copy updates to it.",
      },
    ],
    win: [
      file("engine/whisper-server.exe", `${SPEECH} ${OPENMP}`),
      file("helper/win/shiftkey.ps1", "Text is rewritten by way of the clipboard only."),
      file("helper/win/calldetect.ps1", "Calls are not noticed: every recording is started by hand."),
      {
        there: canSign(system, env),
        name: "A code signing certificate (WIN_CSC_LINK or CSC_LINK)",
        without: "Windows warns of the installer, and the application can't update itself.",
      },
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
