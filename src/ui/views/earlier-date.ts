import { shortMonth } from "../../words/dates.ts";
import { dateOf } from "../../words/on-time.ts";
import { nowOf } from "./shared-pieces.ts";
import { langOf, str, type Ui } from "./toolkit.ts";

/** The day of an earlier meeting: 3 Nov, and 3 Nov 2025 in another year. What is no date stays as written. */
export function earlierDate(date: unknown, ui: Ui): string {
  const text = str(date).trim();
  // A day alone is nobody's midnight: it must not move to the day before.
  const day = dateOf(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T12:00` : text);
  if (!day) return text;
  const words = `${day.getDate()} ${shortMonth(day.getMonth(), langOf(ui))}`;
  return day.getFullYear() === new Date(nowOf(ui)).getFullYear() ? words : `${words} ${day.getFullYear()}`;
}
