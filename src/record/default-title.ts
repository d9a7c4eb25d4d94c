import type { Language } from "../words/language.ts";

// Fixed tables, not the system's locale services: a title must read the same on every computer, and be
// recognised as a default one wherever the record travels.
const MONTHS = {
  en: ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"],
  ar: [
    "يناير",
    "فبراير",
    "مارس",
    "أبريل",
    "مايو",
    "يونيو",
    "يوليو",
    "أغسطس",
    "سبتمبر",
    "أكتوبر",
    "نوفمبر",
    "ديسمبر",
  ],
};

/** The title of a new meeting: Meeting 24 Nov 8:30 PM. */
export function defaultTitle(lang?: Language, date = new Date()): string {
  const side = lang === "ar" ? "ar" : "en";
  const afternoon = date.getHours() >= 12;
  const time = `${date.getHours() % 12 || 12}:${String(date.getMinutes()).padStart(2, "0")}`;
  const day = `${date.getDate()} ${MONTHS[side][date.getMonth()]}`;
  return side === "ar"
    ? `اجتماع ${day} ${time} ${afternoon ? "م" : "ص"}`
    : `Meeting ${day} ${time} ${afternoon ? "PM" : "AM"}`;
}

const ARABIC_DEFAULT = new RegExp(`^اجتماع \\d{1,2} (${MONTHS.ar.join("|")}) \\d{1,2}:\\d{2} [صم]$`);

/** Nobody has named the meeting yet, so its minutes may. Older versions had other English defaults. */
export function isDefaultTitle(title: string): boolean {
  return title.startsWith("Meeting ") || ARABIC_DEFAULT.test(title);
}
