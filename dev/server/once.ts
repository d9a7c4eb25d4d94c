import type { Person } from "./store.ts";

/** What carries the same key again gets the first answer, and changes nothing. */
export function once<Answer>(person: Person, key: string | undefined, run: () => Answer): Answer {
  if (key && Object.hasOwn(person.given, key)) return (person.given[key] ?? undefined) as Answer;
  const answer = run();
  // Undefined would be left out of the file.
  if (key) person.given[key] = answer ?? null;
  return answer;
}
