/** Any text as a code that may leave the computer: lower case, without blanks, of bounded length. */
export function token(value: unknown, max = 40): string {
  return String(value ?? "")
    .toLowerCase()
    .replace(/[^a-z0-9_.-]+/g, "_")
    .replace(/^_+|_+$/g, "")
    .slice(0, max);
}
