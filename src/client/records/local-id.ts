import { randomBytes } from "node:crypto";
import type { Meeting } from "../api/meeting-shapes.ts";

// Windows drops a dot at the end of a name, and two ids would share one folder.
const isSafe = (id: unknown): id is string =>
  typeof id === "string" &&
  /^[A-Za-z0-9][A-Za-z0-9._-]{0,79}$/.test(id) &&
  !id.includes("..") &&
  !id.endsWith(".");

/**
 * The id under which a meeting of the account is kept here, which is also its folder's name: the one it was recorded
 * under, where that can't lead out of the folder.
 */
export function localIdFor({ id, localId }: Pick<Meeting, "id" | "localId">): string {
  if (isSafe(localId)) return localId;
  const digits = id.toLowerCase().replace(/[^0-9a-f]/g, "");
  return `srv-${(digits || randomBytes(6).toString("hex")).slice(0, 12)}`;
}
