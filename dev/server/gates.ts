import type { Gate, Organisation } from "../../src/client/index.ts";

/** The server's own rules on what it may hold. It trusts no client with them, and so it borrows none of theirs. */
type OrgGate = { gate: Gate; overridable: boolean };

const WITHOUT_ANSWER = { yes: "open", ask: "cloud", no: "local" } as const;

/** `answer`: what the person said for this organisation, if anything. */
export function gateFor({ kind, cloudPolicy = "yes" }: Organisation, answer: boolean | undefined): OrgGate {
  if (kind === "company" && cloudPolicy === "no") return { gate: "local", overridable: false };
  if (answer === undefined) return { gate: WITHOUT_ANSWER[cloudPolicy], overridable: true };
  return { gate: answer ? "open" : "local", overridable: true };
}

type Filed = { orgId?: string | null; orgState?: string | undefined };

/** `mine`: the owner's organisations with their gates. An unfiled meeting may turn out to belong to any of them. */
export function gateForMeeting(
  { orgId, orgState }: Filed,
  mine: (Organisation & OrgGate)[],
): { gate: Gate | "unsorted"; overridable: boolean } {
  if (orgId && orgState !== "unsorted") {
    const org = mine.find(({ id }) => id === orgId);
    return org ? { gate: org.gate, overridable: org.overridable } : { gate: "local", overridable: false };
  }
  const isAnywhereOpen =
    mine.every(({ gate }) => gate === "open") &&
    new Set(mine.map(({ processingGroup }) => processingGroup)).size === 1;
  return { gate: isAnywhereOpen ? "open" : "unsorted", overridable: mine.every((org) => org.overridable) };
}
