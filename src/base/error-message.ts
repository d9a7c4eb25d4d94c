/** What a thrown value says, for a log line or a notice. Anything can be thrown. */
export function messageOf(error: unknown, atMost = 300): string {
  const text = error instanceof Error ? error.message : String(error);
  return text.slice(0, atMost);
}
