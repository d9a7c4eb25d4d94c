import type { CalendarEvent, ContextEvidence, WorkContext } from "../record/index.ts";
import type { ChromeProfiles } from "./chrome-profiles.ts";
import { domainOf, hitsOf, searchable } from "./context-text.ts";
import type { ContextOrg, Contexts } from "./contexts.ts";
import { orgOfAddress, pickEvent } from "./pick-event.ts";

/** What is known of a call so far. */
export type ContextInput = {
  app?: { name?: string | null; bundle?: string | null; surface?: string | null };
  windowTitle?: string | null;
  calendarEvents?: readonly CalendarEvent[];
  callStart?: number;
  /** The meeting's text, once there is one. */
  transcript?: string;
  chromeProfiles?: ChromeProfiles | null;
  prior?: WorkContext | null;
  /** Evidence from the start of the call: later nobody can tell which profile the browser used. */
  keepEvidence?: readonly ContextEvidence[];
};

/**
 * Tells by the signs of a call, and later by its text, which organisation a meeting belongs to, and how sure that is. That
 * decides where its files lie, and whether its text may leave the computer. Each sign names one organisation with a
 * weight; the weights of one organisation add up as independent chances do.
 */
export function resolve(input: ContextInput, { orgs, projects }: Contexts): WorkContext {
  const { app = {}, windowTitle = null, prior } = input;
  const callStart = typeof input.callStart === "number" ? input.callStart : Date.now();
  const evidence: ContextEvidence[] = [];
  const add = (kind: string, org: ContextOrg, w: number, value: string) =>
    evidence.push({ kind, value: value.replaceAll("@", " at "), org: org.id, w });
  let account: string | null = null;

  const event = pickEvent(input.calendarEvents ?? [], { callStart, windowTitle }, orgs);
  const host = orgOfAddress(event?.account, orgs);
  if (event && host) {
    const named = event.calendar && !event.calendar.includes("@");
    add("calendar-account", host, 0.9, named ? event.calendar! : host.name);
    account = event.account!;
  }

  const profile = app.surface === "browser" ? profileInUse(input.chromeProfiles) : null;
  const signedIn = profile && orgs.find((org) => org.chromeProfileEmails.includes(profile.email));
  if (signedIn) {
    add("browser-profile", signedIn, profile.w, signedIn.name);
    account ??= profile.email;
  } else {
    const kept = (input.keepEvidence ?? []).filter(
      ({ kind, org }) => kind === "browser-profile" && orgs.some(({ id }) => id === org),
    );
    evidence.push(...kept);
  }

  const domains = guestDomains(event, orgs);
  for (const [org, w] of weighAttendees(domains, orgs)) add("attendee-domain", org, w, org.domains[0]!);

  const bundle = app.bundle?.toLowerCase();
  for (const org of orgs)
    if (bundle && org.defaultApps.includes(bundle)) add("app-default", org, 0.6, app.name || app.bundle!);

  const project = weighProjects(input, event, { orgs, projects }, add);
  const known = evidence.some(({ kind }) => kind === "browser-profile");
  const scores = scoresOf(evidence);
  const [best, orgConfidence] = ranked(scores)[0] ?? [null, 0];
  const state = classify(scores);
  const org = state === "unsorted" ? null : best;
  const found: WorkContext = {
    org,
    orgConfidence,
    state,
    resolvedBy: "auto",
    source: {
      app: app.name || null,
      bundle: app.bundle || null,
      surface: app.surface || null,
      browserProfile: known ? "known" : null,
      windowTitle: windowTitle || null,
    },
    account: org && (account ?? orgs.find(({ id }) => id === org)?.emails[0] ?? null),
    calendarEvent: event,
    project,
    attendeeDomains: [...new Set(domains)],
    evidence,
  };
  return prior?.resolvedBy === "user" ? { ...found, ...chosenByUser(prior, found) } : found;
}

/** What the person has decided is never overridden. */
function chosenByUser(prior: WorkContext, found: WorkContext): Partial<WorkContext> {
  const { org, orgName, orgConfidence, state, resolvedBy } = prior;
  return {
    org,
    ...(orgName ? { orgName } : {}),
    orgConfidence,
    state,
    resolvedBy,
    project: prior.project ?? found.project,
    account: prior.account ?? found.account,
  };
}

/** Whose browser profile the call runs in. With several open, the one used last is only a guess. */
function profileInUse(known: ChromeProfiles | null | undefined): { email: string; w: number } | null {
  if (!known) return null;
  const active = known.lastActive.length === 1 ? known.profiles.get(known.lastActive[0]!) : undefined;
  if (active) return { email: active.email, w: 0.6 };
  const used = known.profiles.get(known.lastUsed ?? "");
  return used ? { email: used.email, w: 0.35 } : null;
}

/** The domain of each attendee but the person. */
function guestDomains(event: CalendarEvent | null, orgs: ContextOrg[]): string[] {
  const own = new Set(orgs.flatMap((org) => org.emails));
  return (event?.attendees ?? [])
    .filter(({ email }) => !own.has((email ?? "").trim().toLowerCase()))
    .map(({ domain, email }) => domainOf(domain || email || ""))
    .filter(Boolean);
}

/** The organisation that most attendees come from counts alone. Without a majority, each organisation counts a little. */
function weighAttendees(domains: string[], orgs: ContextOrg[]): [ContextOrg, number][] {
  const counts = new Map<ContextOrg, number>();
  for (const domain of domains) {
    const org = orgs.find((one) => one.domains.includes(domain));
    if (org) counts.set(org, (counts.get(org) ?? 0) + 1);
  }
  const all = [...counts.values()].reduce((sum, n) => sum + n, 0);
  const [most] = [...counts].find(([, n]) => n > all / 2) ?? [];
  return most ? [[most, 0.7]] : [...counts.keys()].map((org) => [org, 0.35]);
}

/** Adds what the projects' keywords tell. Answers the first project that the titles name, else the transcript's first. */
function weighProjects(
  input: ContextInput,
  event: CalendarEvent | null,
  { orgs, projects }: Contexts,
  add: (kind: string, org: ContextOrg, w: number, value: string) => void,
): string | null {
  const heads = searchable([input.windowTitle, event?.title].map((title) => title ?? "").join(" | "));
  // A longer search would hold up the main process.
  const said = searchable(input.transcript).slice(0, 400_000);
  const spoken = new Map<ContextOrg, number>();
  let inHeads: string | null = null;
  let inTranscript: string | null = null;
  for (const { id, name, org: orgId, keywords } of projects) {
    const org = orgs.find((one) => one.id === orgId);
    if (!org) continue;
    if (keywords.some((keyword) => hitsOf(keyword, heads) > 0)) {
      add("project-title", org, 0.4, name);
      inHeads ??= id;
    }
    const hits = keywords.reduce((sum, keyword) => sum + hitsOf(keyword, said), 0);
    if (hits === 0) continue;
    spoken.set(org, (spoken.get(org) ?? 0) + hits);
    inTranscript ??= id;
  }
  for (const [org, hits] of spoken)
    add("project-transcript", org, Math.min(0.5, 0.3 * hits), `${hits} keyword hits`);
  return inHeads ?? inTranscript;
}

function scoresOf(evidence: ContextEvidence[]): Map<string, number> {
  const doubts = new Map<string, number>();
  for (const { org, w } of evidence) doubts.set(org, (doubts.get(org) ?? 1) * (1 - w));
  return new Map([...doubts].map(([org, doubt]) => [org, 1 - doubt]));
}

const ranked = (scores: ReadonlyMap<string, number>) => [...scores].sort(([, a], [, b]) => b - a);

/**
 * A suggested organisation counts like a sure one, and the person sees how sure it is. Between two strong ones nothing is
 * decided: in the wrong folder a meeting is hard to find.
 */
export function classify(scores: ReadonlyMap<string, number>): WorkContext["state"] {
  const [top = 0, second = 0] = ranked(scores).map(([, score]) => score);
  const clear = top - second >= 0.3;
  if (second >= 0.5 && !clear) return "unsorted";
  if (top >= 0.75 && clear) return "filed";
  return top >= 0.5 ? "suggested" : "unsorted";
}
