import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { attempt } from "../../base/attempt.ts";
import { isRecord } from "../../base/is-record.ts";
import { readJson } from "../../base/read-json.ts";
import { appFolder } from "../../platform/index.ts";

type GoogleSecret = { secret: string; source: "env" | "build" | "home" | "none" };

type Places = { env: NodeJS.ProcessEnv; home?: string; buildConfig?: string };

/**
 * The secret that Google issued for the desktop client, from the first place that holds one. Google asks for it,
 * although no secret in an application is one: the proof key of each sign-in is what protects it.
 */
export function loadGoogleSecret({
  env,
  home = homedir(),
  buildConfig = join(appFolder(), "config", "build-config.json"),
}: Places): GoogleSecret {
  const build = readJson(buildConfig);
  const places = [
    ["env", () => env.GOOGLE_DESKTOP_CLIENT_SECRET],
    ["build", () => isRecord(build) && build.googleDesktopClientSecret],
    ["home", () => lineOf(readFileSync(join(home, ".quorvel-google-desktop.env"), "utf8"))],
  ] as const;
  for (const [source, read] of places) {
    const secret = clean(attempt(read));
    if (secret) return { secret, source };
  }
  return { secret: "", source: "none" };
}

function lineOf(text: string): string | undefined {
  const value = /^(?:export )?GOOGLE_DESKTOP_CLIENT_SECRET *= *(.*)$/m.exec(text)?.[1];
  return value?.replace(/\s#.*$/, "");
}

function clean(value: unknown): string {
  return typeof value === "string" ? value.trim().replace(/^["']|["']$/g, "") : "";
}
