import { statSync } from "node:fs";
import { attempt } from "./attempt.ts";

/** Whether two paths lead to one file or folder, as a name in other capitals does on most computers. */
export function isSamePlace(one: string, other: string): boolean {
  const [a, b] = [one, other].map((path) => attempt(() => statSync(path, { bigint: true })));
  return a !== undefined && a.dev === b?.dev && a.ino === b.ino;
}
