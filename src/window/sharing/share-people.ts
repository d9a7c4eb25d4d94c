import { cutText } from "../../base/cut-text.ts";
import { looksLikeEmail } from "../../client/index.ts";
import type { ShareEntry, SuggestionView } from "../../ui/index.ts";

/** Whom the share sheet suggests. */
export type Suggestions = Record<"recent" | "colleagues" | "attendees", SuggestionView[]>;

export const NOBODY: Suggestions = { recent: [], colleagues: [], attendees: [] };

const MOST_ATTENDEES = 60;

const text = (value: unknown, most: number): string | null =>
  (typeof value === "string" && cutText(value, most)) || null;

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
