import { cutText } from "../../base/cut-text.ts";
import {
  looksLikeEmail,
  type Share,
  type ShareSuggestion,
  type ShareSuggestions,
} from "../../client/index.ts";
import type { ShareEntry, SuggestionView } from "../../ui/index.ts";

export type Suggestions = Record<"recent" | "colleagues" | "attendees", SuggestionView[]>;

export const NOBODY: Suggestions = { recent: [], colleagues: [], attendees: [] };

const MOST = 50;
const MOST_RECENT = 20;
const MOST_ATTENDEES = 60;

const text = (value: unknown, most: number): string | null =>
  (typeof value === "string" && cutText(value, most)) || null;

export function sharesOf(items: readonly Share[]): ShareEntry[] {
  return items
    .filter(({ id }) => typeof id === "string")
    .slice(0, MOST)
    .map(({ id, kind, name, email }) => ({ id, ...personOf({ kind, name, email }) }));
}

const personOf = ({ kind, name, email }: { kind: string; name?: unknown; email?: unknown }) => ({
  kind: kind === "member" ? ("member" as const) : ("email" as const),
  name: text(name, 120),
  email: text(email, 254),
});

export function suggestionsOf({ recent, colleagues, attendees }: ShareSuggestions): Suggestions {
  const known = (list: ShareSuggestion[] | undefined, most = MOST): SuggestionView[] =>
    (Array.isArray(list) ? list : [])
      .filter(({ ref }) => typeof ref === "string" && ref)
      .slice(0, most)
      .map(({ ref, inMeeting, recentId, ...person }) => ({
        ref: cutText(ref, 64),
        ...personOf(person),
        inMeeting: inMeeting === true,
        recentId: text(recentId, 64),
      }));
  return { recent: known(recent, MOST_RECENT), colleagues: known(colleagues), attendees: known(attendees) };
}

/** Whom this computer's calendar had invited, without the person themselves. */
export function invitedTo(
  attendees: readonly { name?: string; email?: string }[] | undefined,
  own: string | null | undefined,
): SuggestionView[] {
  return (attendees ?? [])
    .filter(({ email }) => looksLikeEmail(email))
    .map(({ name, email }) => ({
      ref: "",
      kind: "email" as const,
      name: text(name?.trim(), 120),
      email: email!.trim().toLowerCase(),
      inMeeting: true,
      recentId: null,
      local: true as const,
    }))
    .filter(({ email }) => email !== own?.toLowerCase())
    .slice(0, MOST_ATTENDEES);
}

/** The people still to choose from: each once, and without those who can read the minutes already. */
export function stillToChoose(
  given: Suggestions,
  items: readonly ShareEntry[],
  invited: readonly SuggestionView[],
): Suggestions {
  const addresses = (list: readonly { email: string | null }[]) =>
    list.flatMap(({ email }) => email?.toLowerCase() ?? []);
  const readers = new Set(addresses(items));
  const others = (list: SuggestionView[]) =>
    list.filter(({ email }) => !email || !readers.has(email.toLowerCase()));
  const known = new Set([...readers, ...addresses(Object.values(given).flat())]);
  const more = invited.filter(({ email }) => email && !known.has(email));
  return {
    recent: others(given.recent),
    colleagues: others(given.colleagues),
    attendees: [...others(given.attendees), ...more].slice(0, MOST_ATTENDEES),
  };
}
