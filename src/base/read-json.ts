import { readFileSync } from "node:fs";

/** The JSON in a file's text. Editors of Windows may begin a file with a byte order mark, which is no JSON. */
export const parseJsonFile = (text: string): unknown => JSON.parse(text.replace(/^\uFEFF/, ""));

/** What a JSON file holds, or undefined when there is none or it can't be read: a damaged file reads as empty. */
export function readJson(file: string): unknown {
  try {
    return parseJsonFile(readFileSync(file, "utf8"));
  } catch {
    return undefined;
  }
}
