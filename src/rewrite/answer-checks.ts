/**
 * The text to put into the field, or null for an answer that isn't the draft in better words. Nobody looks at it
 * before it stands there, so whatever reads like a reply or has another number or link is refused.
 */
export function accept(draft: string, answer: unknown): string | null {
  const text = unquoted(unfenced(untagged(String(answer ?? "").trim()), draft), draft);
  if (!text) return null;
  // Much longer, it adds something; much shorter, it leaves something out.
  if (text.length > 1.6 * draft.length + 40 || text.length < 0.4 * draft.length - 10) return null;
  const isSame = (list: (text: string) => string[]) => list(draft).join("\n") === list(text).join("\n");
  return isSame(numbersOf) && isSame(linksOf) ? text : null;
}

const untagged = (text: string) =>
  text
    .replace(/^<draft>/i, "")
    .replace(/<\/draft>$/i, "")
    .trim();

const isFenced = (text: string) => text.length >= 6 && text.startsWith("```") && text.endsWith("```");
function unfenced(text: string, draft: string): string {
  if (!isFenced(text) || isFenced(draft.trim())) return text;
  return text
    .slice(3, -3)
    .replace(/^\w*\n?/, "")
    .replace(/\n$/, "")
    .trim();
}

const isQuoted = (text: string) => /^["“'][\s\S]*["”']$/.test(text);
const unquoted = (text: string, draft: string) =>
  isQuoted(text) && !isQuoted(draft.trim()) ? text.slice(1, -1).trim() : text;

/** Every run of digits, in whichever of the three scripts it is written. */
function numbersOf(text: string): string[] {
  const folded = text.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) & 0xf));
  return folded.match(/[0-9]+/g) ?? [];
}

/** Web and mail addresses, with whatever stands on to them. */
function linksOf(text: string): string[] {
  return text.split(/\s+/).flatMap((word) => {
    if (isMailAddress(word)) return [word];
    return word.match(/(?:https?:\/\/|www\.)[\s\S]+/) ?? [];
  });
}

/** Something, an @, something, a point, something. As a pattern it would take minutes over a page of @ signs. */
function isMailAddress(word: string): boolean {
  const at = word.indexOf("@", 1);
  return at > 0 && word.lastIndexOf(".", word.length - 2) >= at + 2;
}
