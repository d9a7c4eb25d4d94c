import { isRecord } from "../base/is-record.ts";
import { readJson } from "../base/read-json.ts";

/** What contexts.json says of the person's organisations. People edit it by hand: any value may be anything. */
export type Contexts = {
  orgs: Record<string, ContextOrg>;
  projects: ContextProject[];
  denyTitleKeywords: string[];
  rules: unknown[];
};

export type ContextOrg = {
  name?: string;
  /** The person's own addresses there. */
  emails?: string[];
  domains?: string[];
  chromeProfileEmails?: string[];
  /** Applications that mean this organisation, by bundle id. */
  defaultApps?: string[];
  aliases?: string[];
  /** Whether its minutes may be written in the cloud; missing: yes. */
  cloudSummary?: "yes" | "ask" | "no";
};

export type ContextProject = { id: string; name?: string; org: string; keywords?: string[] };

/** Never fails: without a readable file nothing is known. */
export function loadContexts(file: string): Contexts {
  const saved = readJson(file);
  return { orgs: {}, projects: [], denyTitleKeywords: [], rules: [], ...(isRecord(saved) ? saved : {}) };
}

/** An organisation as the resolver compares it: every list is there, and in lower case. */
export type KnownOrg = {
  id: string;
  name: string;
  emails: string[];
  domains: string[];
  chromeProfileEmails: string[];
  defaultApps: string[];
};

export function knownOrgs({ orgs }: Pick<Contexts, "orgs">): KnownOrg[] {
  return Object.entries(isRecord(orgs) ? orgs : {})
    .filter(([id, org]) => /^[A-Za-z0-9_-]+$/.test(id) && isRecord(org))
    .map(([id, org]) => ({
      id,
      name: typeof org.name === "string" && org.name ? org.name : id,
      emails: lowered(org.emails),
      domains: lowered(org.domains),
      chromeProfileEmails: lowered(org.chromeProfileEmails),
      defaultApps: lowered(org.defaultApps),
    }));
}

export function knownProjects({ projects }: Pick<Contexts, "projects">): Required<ContextProject>[] {
  return listOf(projects)
    .filter(isRecord)
    .map(({ id, name, org, keywords }) => ({
      id: String(id ?? ""),
      name: String(name || id),
      org: String(org ?? ""),
      keywords: listOf(keywords).map(String),
    }))
    .filter((project) => project.id && project.org);
}

const lowered = (list: unknown) => listOf(list).map((text) => String(text).trim().toLowerCase());
const listOf = (list: unknown): unknown[] => (Array.isArray(list) ? list : []);
