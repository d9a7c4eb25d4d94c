import { isRecord } from "../../base/is-record.ts";
import type { Me } from "./account-shapes.ts";

/** The account's record; undefined for anything else: taken for an account, it would be one without organisations. */
export function accountIn(given: unknown): Me | undefined {
  if (!isRecord(given) || !isRecord(given.user) || !Array.isArray(given.organisations)) return undefined;
  const { id } = given.user;
  const isSound = (org: unknown) =>
    isRecord(org) && typeof org.id === "string" && typeof org.slug === "string";
  return typeof id === "string" && id && given.organisations.every(isSound) ? (given as Me) : undefined;
}
