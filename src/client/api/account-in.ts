import { isRecord } from "../../base/is-record.ts";
import type { Me, Organisation } from "./account-shapes.ts";

/** The account's record; undefined for anything else: taken for an account, it would be one without organisations. */
export function accountIn(given: unknown): Me | undefined {
  if (!isRecord(given) || !isRecord(given.user) || !Array.isArray(given.organisations)) return undefined;
  const { id } = given.user;
  const organisations = given.organisations.filter(hasId);
  const isWhole = organisations.length === given.organisations.length;
  if (typeof id !== "string" || !id || !isWhole) return undefined;
  // Without a short key of its own, an organisation goes by its id.
  return {
    ...(given as Me),
    organisations: organisations.map((org) => ({ ...org, slug: org.slug || org.id })),
  };
}

const hasId = (org: unknown): org is Organisation => isRecord(org) && typeof org.id === "string";
