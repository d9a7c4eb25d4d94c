import { readFileSync } from "node:fs";

/** What a JSON file holds, or undefined when there is none or it can't be read: a damaged file reads as empty. */
export function readJson(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return undefined;
  }
}
