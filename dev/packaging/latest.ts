import { createHash } from "node:crypto";
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { MANIFEST_URL, type PlatformKey, parseManifest } from "../../src/updates/manifest.ts";
import type { Language } from "../../src/words/language.ts";

const PACKAGES: Record<PlatformKey, string> = { "mac-arm64": "-arm64.dmg", "win-x64": "-x64.exe" };

type Latest = { folder: string; version: string; notes: Record<Language, string[]> };

/**
 * Writes latest.json of the packages of this version in the folder, and answers for which computers none is there.
 * What installed copies would not take is not written.
 */
export function writeLatest({ folder, version, notes }: Latest): PlatformKey[] {
  const names = readdirSync(folder);
  const keys = Object.keys(PACKAGES) as PlatformKey[];
  const found = keys.flatMap((key) => {
    const name = names.find((one) => one.endsWith(`-${version}${PACKAGES[key]}`));
    if (!name) return [];
    const data = readFileSync(join(folder, name));
    const sha256 = createHash("sha256").update(data).digest("hex");
    return [[key, { url: new URL(encodeURIComponent(name), MANIFEST_URL).href, sha256, size: data.length }]];
  });
  const platforms = Object.fromEntries(found);
  const text = `${JSON.stringify({ schema: 1, version, notes, platforms }, null, 2)}\n`;
  for (const key of Object.keys(platforms) as PlatformKey[]) {
    const read = parseManifest(text, key);
    if (!read || read.notes.en.length === 0 || read.notes.ar.length === 0)
      throw new Error(`Installed copies could not read what latest.json says of ${key}.`);
  }
  writeFileSync(join(folder, "latest.json"), text);
  return keys.filter((key) => !(key in platforms));
}
