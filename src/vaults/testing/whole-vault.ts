import { readdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";

const filesIn = (vault: string): string[] =>
  readdirSync(vault, { recursive: true, encoding: "utf8" })
    .filter((name) => statSync(join(vault, name)).isFile())
    .sort();

/** Every file of a vault with its text, as one text. */
export const wholeVault = (vault: string): string =>
  filesIn(vault)
    .map((name) => `=== ${name}\n${readFileSync(join(vault, name), "utf8")}`)
    .join("\n");

/** When each was last written. */
export const timesIn = (vault: string): Record<string, bigint> =>
  Object.fromEntries(
    filesIn(vault).map((name) => [name, statSync(join(vault, name), { bigint: true }).mtimeNs]),
  );
