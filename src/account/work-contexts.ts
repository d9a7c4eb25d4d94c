import { readFileSync } from "node:fs";
import { join } from "node:path";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { isRecord } from "../base/is-record.ts";
import type { Me, Organisation } from "../client/index.ts";
import type { NotesStore } from "../context/index.ts";
import type { Language } from "../words/language.ts";
import { organisationName } from "../words/organisations.ts";

const SLUG = /^[a-z0-9][a-z0-9_-]{0,39}$/;

/**
 * What contexts.json tells of the account's organisations, under which meetings are filed here. Nothing else of the account
 * gets that far.
 */
export function contextsFrom(me: Me | null) {
  const orgs = fitting(me).map((org) => {
    const detect: Record<string, unknown> = isRecord(org.detect) ? org.detect : {};
    const told = {
      name: String(org.name || org.slug).slice(0, 80),
      emails: texts(detect.emails),
      domains: texts(detect.domains),
      chromeProfileEmails: texts(detect.chromeProfileEmails),
      defaultApps: texts(detect.defaultApps),
      aliases: texts(detect.aliases),
      cloudSummary: cloudOf(org),
    };
    return [org.slug, told] as const;
  });
  return { orgs: Object.fromEntries(orgs), projects: [], denyTitleKeywords: [], rules: [] };
}

/** For people, in the account's own order: a record would not keep it for short keys that are numbers. */
export function organisationsOf(me: Me | null, lang: Language): { slug: string; name: string }[] {
  return fitting(me).map((org) => ({
    slug: org.slug,
    name: String(organisationName(org, lang) || org.slug).slice(0, 80),
  }));
}

const fitting = (me: Me | null): Organisation[] =>
  (me?.organisations ?? []).filter(({ slug }) => SLUG.test(slug));

/** A company's no holds for everyone in it; otherwise the person's own answer comes first. */
function cloudOf({ kind, cloudPolicy, consent }: Organisation): "yes" | "ask" | "no" {
  const policy = cloudPolicy === "ask" || cloudPolicy === "no" ? cloudPolicy : "yes";
  if (kind === "company" && policy === "no") return "no";
  return typeof consent === "boolean" ? (consent ? "yes" : "no") : policy;
}

function texts(list: unknown): string[] {
  const given = Array.isArray(list) ? list.filter((item) => typeof item === "string") : [];
  return given.slice(0, 100).map((text) => text.slice(0, 200));
}

/** The owner's own notes library keeps the file that was made by hand. Throws when the file can't be written. */
export function writeContexts({ DIR, standIn }: Pick<NotesStore, "DIR" | "standIn">, me: Me): void {
  if (!standIn) return;
  const file = join(DIR, "contexts.json");
  const content = JSON.stringify(contextsFrom(me));
  if (attempt(() => readFileSync(file, "utf8")) !== content) atomicWrite(file, content, { mode: 0o600 });
}
