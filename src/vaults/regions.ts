/**
 * A region is what the system writes into a file that the owner writes in, too: the lines between its two markers.
 * Everything else is the owner's. Titles and tasks hold any text, so a file is put together from slices, and a marker
 * is one only when it fills its line.
 */
const START = "<!-- NAME:start -->";
const END = "<!-- NAME:end -->";

export const region = (name: string, body: string): string =>
  `${START.replace("NAME", name)}\n${body}\n${END.replace("NAME", name)}`;

type Found = { from: number; to: number; body: string };

/**
 * A start marker with its own end marker, and no second start between them. People delete a marker by accident: with
 * one that lost its partner, everything up to a later end would be taken for the system's.
 */
export function findRegion(text: string, name: string): Found | undefined {
  const start = START.replace("NAME", name);
  const end = END.replace("NAME", name);
  for (let from = lineAt(text, start, 0); from >= 0; ) {
    const close = lineAt(text, end, from);
    if (close < 0) return undefined;
    const next = lineAt(text, start, from + 1);
    if (next < 0 || next > close) {
      const body = text.slice(text.indexOf("\n", from) + 1, close);
      return { from, to: close + end.length, body: body.replace(/\r?\n$/, "") };
    }
    from = next;
  }
  return undefined;
}

/** Where the marker next stands alone on a line; -1: nowhere. */
function lineAt(text: string, marker: string, from: number): number {
  for (let at = text.indexOf(marker, from); at >= 0; at = text.indexOf(marker, at + 1)) {
    const isFirst = at === 0 || text[at - 1] === "\n";
    if (isFirst && /^[ \t\r]*(?:\n|$)/.test(text.slice(at + marker.length, at + marker.length + 20)))
      return at;
  }
  return -1;
}

/** Puts a body into its region, which a text without it gets at its end. */
export function setRegion(text: string, name: string, body: string): string {
  const found = findRegion(text, name);
  if (!found) return `${text.trimEnd()}\n\n${region(name, body)}\n`;
  return text.slice(0, found.from) + region(name, body) + text.slice(found.to);
}

/** The text without these regions. */
export function withoutRegions(text: string, names: readonly string[]): string {
  let left = text;
  for (const name of names)
    for (let found = findRegion(left, name); found; found = findRegion(left, name))
      left = left.slice(0, found.from) + left.slice(found.to);
  return left;
}
