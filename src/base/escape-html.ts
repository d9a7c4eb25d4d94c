const ENTITIES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
  "`": "&#96;",
};

/**
 * Makes any text safe between tags and inside quoted attributes. Direction marks that could turn the words beside the text
 * are taken out: a title must never rearrange the page.
 */
export function esc(text: unknown): string {
  return String(text ?? "")
    .replace(/[\u202A-\u202E\u2066-\u2069]/g, "")
    .replace(/[&<>"'`]/g, (character) => ENTITIES[character]!);
}
