import type { CallFamily } from "./family.ts";
import { matchTitle, type TitleMatch, windowName } from "./windows.ts";

export const nameIn = ({ title }: TitleMatch) => windowName(title);

/** The names of all windows that look like a call's. */
export const callsIn = (titles: string[], { rule }: CallFamily): string[] =>
  titles.filter((title) => matchTitle([title], rule.titleRes)).map(windowName);

/** One for one: of two windows with the same name, one stays if `others` has that name once. */
export function without<T>(
  items: readonly T[],
  others: readonly string[],
  nameOf: (item: T) => string = String,
): T[] {
  const left = [...others];
  return items.filter((item) => {
    const at = left.indexOf(nameOf(item));
    if (at >= 0) left.splice(at, 1);
    return at < 0;
  });
}
