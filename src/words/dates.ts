import { localTime } from "../base/local-time.ts";
import type { Language } from "./language.ts";

/** The system's locale services differ from computer to computer; titles and folder names must not. */
export const MONTHS = {
  en: [
    "January",
    "February",
    "March",
    "April",
    "May",
    "June",
    "July",
    "August",
    "September",
    "October",
    "November",
    "December",
  ],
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
} as const;

/** Sunday first, as `Date` counts. */
export const WEEKDAYS = {
  en: ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"],
  ar: ["الأحد", "الإثنين", "الثلاثاء", "الأربعاء", "الخميس", "الجمعة", "السبت"],
} as const;

/** Tuesday, November 3, 2026 */
export function longDate(date: Date): string {
  return `${WEEKDAYS.en[date.getDay()]}, ${MONTHS.en[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}`;
}

/** Wednesday 25 November 2026 · 14:05 */
export const fullMoment = (date: Date, lang: Language): string =>
  `${WEEKDAYS[lang][date.getDay()]} ${date.getDate()} ${MONTHS[lang][date.getMonth()]} ${date.getFullYear()} · ${localTime(date.getTime())}`;

/** Dec, and in Arabic the whole name: months have no short one there. */
export const shortMonth = (month: number, lang?: string): string =>
  (lang === "ar" ? MONTHS.ar[month] : MONTHS.en[month]?.slice(0, 3)) ?? "";

/** 3 Nov, and 3 Nov 2025 in another year. */
export function dayText(date: Date, lang: string | undefined, now: number): string {
  const words = `${date.getDate()} ${shortMonth(date.getMonth(), lang)}`;
  const year = date.getFullYear();
  return year === new Date(now).getFullYear() ? words : `${words} ${year}`;
}
