import type { Share, ShareList, ShareSuggestion, ShareSuggestions } from "../api/sharing-shapes.ts";
import { type Given, isNumber, records, str, textOrNull } from "./fields.ts";

const MOST = 50;
const MOST_RECENT = 20;

/** Who may read a meeting's minutes, for the share sheet. */
export function sharesIn({ items, limit, outsideAllowed }: Given): ShareList {
  return {
    items: records(items)
      .filter(({ id }) => typeof id === "string")
      .slice(0, MOST)
      .map(shareIn),
    limit: isNumber(limit) && limit > 0 ? limit : null,
    outsideAllowed: outsideAllowed !== false,
  };
}

export const shareIn = (given: Given): Share => ({ id: str(given.id, 64), ...personIn(given) });

/** Whom the sheet offers to share with. */
export function suggestionsIn({ recent, colleagues, attendees }: Given): ShareSuggestions {
  const known = (list: unknown, most = MOST) =>
    records(list)
      .filter(({ ref }) => typeof ref === "string" && ref)
      .slice(0, most)
      .map(
        (person): ShareSuggestion => ({
          ref: str(person.ref, 64),
          ...personIn(person),
          inMeeting: person.inMeeting === true,
          recentId: textOrNull(person.recentId, 64) || null,
        }),
      );
  return { recent: known(recent, MOST_RECENT), colleagues: known(colleagues), attendees: known(attendees) };
}

const personIn = ({ kind, name, email }: Given) => ({
  kind: kind === "member" ? ("member" as const) : ("email" as const),
  name: textOrNull(name, 120) || null,
  email: textOrNull(email, 254) || null,
});
