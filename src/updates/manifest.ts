import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import { DEFAULT_BASE, DOWNLOAD_HOSTS, HOST_PAIRS } from "../client/index.ts";
import type { Language } from "../words/language.ts";
import { parseVersion } from "./version.ts";

/** The maker's file that names the newest release, with a package for each kind of computer. */
export const MANIFEST_URL = `${DEFAULT_BASE}/download/latest.json`;
const HOSTS = [HOST_PAIRS[0].preferred, HOST_PAIRS[0].legacy, ...DOWNLOAD_HOSTS];
export const PACKAGE_MAX = 700 * 1024 * 1024;

export type PlatformKey = "mac-arm64" | "win-x64";
const PLATFORM_KEYS = new Map<string, PlatformKey>([
  ["darwin arm64", "mac-arm64"],
  ["win32 x64", "win-x64"],
]);

/** The name of a computer's package in the manifest; undefined where the maker has none for it. */
export function platformKeyOf(system: string, processor: string): PlatformKey | undefined {
  return PLATFORM_KEYS.get(`${system} ${processor}`);
}

/** The newest release, as far as this computer is concerned. */
export type Release = {
  version: string;
  notes: Record<Language, string[]>;
  entry: PackageEntry;
};
export type PackageEntry = {
  url: string;
  sha256: string;
  size: number | null;
};

/** Null where the version or this computer's package breaks a rule: then no update is offered. */
export function parseManifest(text: string, platformKey: PlatformKey): Release | null {
  const manifest = attempt((): unknown => JSON.parse(text));
  if (!isRecord(manifest) || manifest.schema !== 1) return null;
  const { version, notes, platforms } = manifest;
  if (typeof version !== "string" || !parseVersion(version)) return null;
  const entry = isRecord(platforms) ? entryOf(platforms[platformKey]) : null;
  if (!entry) return null;
  const lines = isRecord(notes) ? notes : {};
  return {
    version: version.trim(),
    notes: { en: linesOf(lines.en), ar: linesOf(lines.ar) },
    entry,
  };
}

function entryOf(entry: unknown): PackageEntry | null {
  if (!isRecord(entry)) return null;
  const url = addressOf(entry.url);
  const { sha256, size } = entry;
  if (!url || typeof sha256 !== "string" || !/^[0-9a-f]{64}$/i.test(sha256)) return null;
  if (size !== undefined && !isSize(size)) return null;
  return { url, sha256: sha256.toLowerCase(), size: size ?? null };
}

const isSize = (size: unknown): size is number =>
  typeof size === "number" && Number.isInteger(size) && size >= 1 && size <= PACKAGE_MAX;

/** Read from the text itself: a parsed address no longer tells of a port that goes without saying, or of "..". */
function addressOf(address: unknown): string | null {
  if (typeof address !== "string" || address.includes("..")) return null;
  const host = /^https:\/\/([^/?#:@\\\s]+)\/download\//i.exec(address)?.[1]?.toLowerCase();
  const url = host && HOSTS.includes(host) ? attempt(() => new URL(address)) : undefined;
  return url?.pathname.startsWith("/download/") ? url.href : null;
}

function linesOf(lines: unknown): string[] {
  if (!Array.isArray(lines)) return [];
  return lines
    .filter((line) => typeof line === "string" && line.trim() !== "")
    .slice(0, 5)
    .map((line: string) => line.replace(/\s+/g, " ").trim().slice(0, 160));
}
