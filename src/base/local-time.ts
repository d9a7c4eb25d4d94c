/** The date as 2026-11-03, in the given zone, such as a meeting's, else in this computer's. */
export function localDay(ms: number, zone?: string): string {
  return inZone(ms, zone)?.[0] ?? dayHere(new Date(ms));
}

/** The time as 21:36. */
export function localTime(ms: number, zone?: string): string {
  return inZone(ms, zone)?.[1] ?? timeHere(new Date(ms));
}

/** Null for a zone that this computer doesn't know: documents bring any text. */
const formats = new Map<string, Intl.DateTimeFormat | null>();

/** Day and time. Making a format takes longer than a hundred dates, and an index has thousands. */
function inZone(ms: number, zone: string | undefined): string[] | undefined {
  if (!zone || !Number.isFinite(ms)) return undefined;
  let format = formats.get(zone);
  if (format === undefined) {
    format = formatFor(zone);
    formats.set(zone, format);
  }
  return format?.format(ms).split(", ");
}

function formatFor(timeZone: string): Intl.DateTimeFormat | null {
  const two = "2-digit";
  try {
    // Canada's English writes the year first.
    return new Intl.DateTimeFormat("en-CA", {
      timeZone,
      year: "numeric",
      month: two,
      day: two,
      hour: two,
      minute: two,
      hourCycle: "h23",
    });
  } catch {
    return null;
  }
}

const two = (n: number) => String(n).padStart(2, "0");
const dayHere = (date: Date) => `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
const timeHere = (date: Date) => `${two(date.getHours())}:${two(date.getMinutes())}`;
