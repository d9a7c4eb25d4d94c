import { readFileSync } from "node:fs";
import { posix, win32 } from "node:path";
import { appFile } from "./app-files.ts";

/** What this computer needs to turn sound into text, for each system: `assets.json` lists it. */
export type AssetManifest = { version: number; platforms: Record<string, ManifestEntries> };
export type Kind = "whisper-server" | "model" | "vad" | "ffmpeg";
type ManifestEntries = Partial<Record<Kind, ManifestEntry>>;

export type ManifestEntry = {
  /** The file's name in the engine folder. */
  file: string;
  executable?: boolean;
  /** The copy that ships inside the app, relative to the unpacked app folder. */
  bundled?: string;
  url: string;
  fallbackUrls?: string[];
  sha256: string;
  size: number | null;
  optional?: boolean;
};

/** The most bytes taken for a file whose size nobody recorded. */
export const HARD_MAX = 4 * 1024 ** 3;

type LookUp = { manifest: AssetManifest; system: string; arch: string };

/** The path rules of a system, so that its paths can be built and compared on any other. */
export function pathRules(system: string) {
  return system === "win32" ? win32 : posix;
}

export function defaultManifest(): AssetManifest {
  return JSON.parse(readFileSync(appFile("speechPackage"), "utf8"));
}

/** A processor that the manifest doesn't list borrows the file names of the same system. */
export function platformKey({ manifest, system, arch }: LookUp): string | null {
  const keys = Object.keys(manifest.platforms);
  const exact = `${system}-${arch}`;
  return keys.includes(exact) ? exact : (keys.find((key) => key.startsWith(`${system}-`)) ?? null);
}

export function entryOf(kind: Kind, lookUp: LookUp): ManifestEntry | undefined {
  const key = platformKey(lookUp);
  return key === null ? undefined : lookUp.manifest.platforms[key]?.[kind];
}

/** Where a kind is downloaded to. */
export function engineFile(kind: Kind, engineDir: string, lookUp: LookUp): string | null {
  const file = entryOf(kind, lookUp)?.file;
  return file ? pathRules(lookUp.system).join(engineDir, file) : null;
}

/** The copy of a kind that ships inside the app. */
export function bundledFile(kind: Kind, appFolder: string, lookUp: LookUp): string | null {
  const bundled = entryOf(kind, lookUp)?.bundled;
  return bundled ? pathRules(lookUp.system).join(appFolder, ...bundled.split("/")) : null;
}

/** The sources in the order in which they are tried. */
export function urlsOf({ url, fallbackUrls }: ManifestEntry): string[] {
  return [...new Set([url, ...(fallbackUrls ?? [])].filter(isHttps))];
}

/** Without a source and a digest a file is never downloaded: what can't be verified is refused. */
export function configured(entry: ManifestEntry): boolean {
  // An open first address is passed over, an insecure one is a mistake.
  const isOpen = entry.url === "" && urlsOf(entry).length > 0;
  return (isOpen || isHttps(entry.url)) && /^[0-9a-f]{64}$/i.test(entry.sha256);
}

export function maxBytes({ size }: ManifestEntry): number {
  return size || HARD_MAX;
}

const isHttps = (url: string): boolean => /^https:\/\//i.test(url);
