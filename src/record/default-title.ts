import { MONTHS } from "../words/dates.ts";
import type { Language } from "../words/language.ts";

/** The title of a new meeting: Meeting 24 Nov 8:30 PM. It stays as it is when the language changes later. */
export function defaultTitle(lang?: Language, date = new Date()): string {
  const afternoon = date.getHours() >= 12;
  const time = `${date.getHours() % 12 || 12}:${String(date.getMinutes()).padStart(2, "0")}`;
  const [day, month] = [date.getDate(), date.getMonth()];
  if (lang === "ar") return `اجتماع ${day} ${MONTHS.ar[month]} ${time} ${afternoon ? "م" : "ص"}`;
  return `Meeting ${day} ${MONTHS.en[month]!.slice(0, 3)} ${time} ${afternoon ? "PM" : "AM"}`;
}

const ARABIC_DEFAULT = new RegExp(`^اجتماع \\d{1,2} (?:${MONTHS.ar.join("|")}) \\d{1,2}:\\d{2} [صم]$`);

/** A title that the application gave: the minutes may replace it. In English, all that begin with "Meeting " count. */
export function isDefaultTitle(title: string): boolean {
  return title.startsWith("Meeting ") || ARABIC_DEFAULT.test(title);
}
