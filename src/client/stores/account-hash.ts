import { createHash } from "node:crypto";

export const ACCOUNT_HASH = /^[0-9a-f]{64}$/;

/** Pins rows on disk to an account without naming it. Every client of an account gets the same. */
export function accountHash(userId: string): string {
  return createHash("sha256").update(`quorvel-detach|${userId}`).digest("hex");
}
