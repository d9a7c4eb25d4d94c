import { readFileSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import type { Me, Organisation } from "../client/index.ts";
import type { NotesStore } from "../context/index.ts";
import type { Language } from "../words/language.ts";
import { organisationName } from "../words/organisations.ts";

const SLUG = /^[a-z0-9][a-z0-9_-]{0,39}$/;

/**
 * What contexts.json tells of the account's organisations: the signs by which a meeting is filed under one, and in
 * `cloudSummary` whether its text may leave this computer. Nothing else of the account gets that far.
 */
export function contextsFrom(me: Me | null) {
  const orgs = fitting(me).map((org) => {
    const {
      emails = [],
      domains = [],
      chromeProfileEmails = [],
      defaultApps = [],
      aliases = [],
    } = org.detect ?? {};
    const told = {
      name: org.name || org.slug,
      ...{ emails, domains, chromeProfileEmails, defaultApps, aliases },
      cloudSummary: cloudOf(org),
    };
    return [org.slug, told] as const;
  });
  return { orgs: Object.fromEntries(orgs), projects: [], denyTitleKeywords: [], rules: [] };
}

/** For the tray's menu, in the account's own order: a record would not keep it for short keys that are numbers. */
export function organisationsOf(me: Me | null, lang: Language): { slug: string; name: string }[] {
  return fitting(me).map((org) => ({
    slug: org.slug,
    name: organisationName(org, lang) || org.slug,
  }));
}

const fitting = (me: Me | null): Organisation[] =>
  (me?.organisations ?? []).filter(({ slug }) => SLUG.test(slug));

/** A company's no holds for everyone in it; otherwise the person's own answer comes first. */
function cloudOf({ kind, cloudPolicy = "yes", consent }: Organisation): "yes" | "ask" | "no" {
  if (kind === "company" && cloudPolicy === "no") return "no";
  return typeof consent === "boolean" ? (consent ? "yes" : "no") : cloudPolicy;
}

/** The owner's own notes library keeps the file that was made by hand. Throws when the file can't be written. */
export function writeContexts({ DIR, standIn }: Pick<NotesStore, "DIR" | "standIn">, me: Me): void {
  if (!standIn) return;
  const file = join(DIR, "contexts.json");
  const content = JSON.stringify(contextsFrom(me));
  if (attempt(() => readFileSync(file, "utf8")) !== content) atomicWrite(file, content, { mode: 0o600 });
}
