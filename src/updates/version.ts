type Version = { numbers: readonly [major: number, minor: number, patch: number]; pre: string[] | null };

const FORM =
  /^v?(\d{1,6})(?:\.(\d{1,6}))?(?:\.(\d{1,6}))?(?:-([A-Za-z0-9.-]{1,32}))?(?:\+[A-Za-z0-9.-]{1,32})?$/;

/** Null for a text that names no version. */
export function parseVersion(text: string): Version | null {
  const parts = FORM.exec(text.trim());
  if (!parts) return null;
  const [, major, minor = 0, patch = 0, pre] = parts;
  return { numbers: [Number(major), Number(minor), Number(patch)], pre: pre?.split(".") ?? null };
}

/** A text that names no version is never newer. */
export const isNewer = (one: string, other: string): boolean => cmpVersion(one, other) === 1;

/** 1 when the first is newer; null when either is no version, and then nothing may follow from it. */
export function cmpVersion(one: string, other: string): -1 | 0 | 1 | null {
  const [a, b] = [parseVersion(one), parseVersion(other)];
  if (!a || !b) return null;
  for (const [i, number] of a.numbers.entries()) {
    const order = compare(number, b.numbers[i]!);
    if (order) return order;
  }
  // What comes before a release is older than the release.
  if (!a.pre || !b.pre) return compare(a.pre ? 0 : 1, b.pre ? 0 : 1);
  for (let i = 0; i < Math.min(a.pre.length, b.pre.length); i++) {
    const order = compareWords(a.pre[i]!, b.pre[i]!);
    if (order) return order;
  }
  return compare(a.pre.length, b.pre.length);
}

function compareWords(a: string, b: string): -1 | 0 | 1 {
  const [isNumberA, isNumberB] = [/^\d+$/.test(a), /^\d+$/.test(b)];
  if (isNumberA && isNumberB) return compare(BigInt(a), BigInt(b));
  if (isNumberA !== isNumberB) return isNumberA ? -1 : 1;
  return compare(a, b);
}

function compare<Value extends number | bigint | string>(a: Value, b: Value): -1 | 0 | 1 {
  return a < b ? -1 : a > b ? 1 : 0;
}
