import { readFileSync } from "node:fs";
import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";

/** The product's names, from brand.json. */
export type Brand = {
  /** The system derives its own folders and the key store's entry from this one, so it never changes. */
  name: string;
  /** The name that people read. */
  display: string;
  /** The tray's one-letter title. */
  tray: string;
  /** The id under which Windows knows the application. */
  releaseBundleId: string;
};

export function readBrand(file: string): Brand {
  const brand = JSON.parse(readFileSync(file, "utf8")) as Brand;
  return {
    name: brand.name,
    display: brand.display || brand.name,
    tray: brand.tray,
    releaseBundleId: brand.releaseBundleId || "com.quorvane.desktop",
  };
}

export type PackageMetadata = { version?: string; quorvel?: { serverDefault?: boolean; serverUrl?: string } };

export function readPackageMetadata(file: string): PackageMetadata {
  const metadata = readJson(file);
  return isRecord(metadata) ? metadata : {};
}
