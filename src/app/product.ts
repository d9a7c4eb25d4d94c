import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";

/** The product's names, from brand.json. */
export type Brand = {
  /** The system derives folders and the key store's entry from this name, so it never changes. */
  name: string;
  /** The name that people read. */
  display: string;
  /** The tray's one-letter title. */
  tray: string;
  /** The id under which Windows knows the application. */
  releaseBundleId: string;
};

export function readBrand(file: string): Brand {
  const brand = recordIn(readJson(file));
  const name = textIn(brand.name);
  if (!name) throw new Error("brand.json holds no name: this copy of the application is not whole.");
  return {
    name,
    display: textIn(brand.display) || name,
    tray: textIn(brand.tray),
    releaseBundleId: textIn(brand.releaseBundleId) || "com.quorvane.desktop",
  };
}

/** What package.json says of this build. */
export type PackageMetadata = {
  version: string;
  /** The build runs with an account, unless the person has switched that off. */
  serverDefault?: boolean;
  /** The maker's server; empty where the usual one serves. */
  serverUrl?: string;
};

export function readPackageMetadata(file: string): PackageMetadata {
  const { version, quorvel } = recordIn(readJson(file));
  const { serverDefault, serverUrl } = recordIn(quorvel);
  return {
    version: textIn(version) || "0",
    serverDefault: serverDefault === true,
    serverUrl: textIn(serverUrl),
  };
}

const recordIn = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
const textIn = (value: unknown): string => (typeof value === "string" ? value : "");
