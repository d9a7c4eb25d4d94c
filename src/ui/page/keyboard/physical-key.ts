type Pressed = Pick<KeyboardEvent, "key" | "code">;

const PLACES: Record<string, string> = { Comma: ",", Backslash: "\\" };

/**
 * The key of a shortcut, in lower case. On an Arabic keyboard the key beside J types ن: a character outside ASCII
 * says nothing, and the key's place counts.
 */
export function shortcutKey({ key, code }: Pressed): string {
  if (key.length !== 1 || key <= "\u007f") return key.toLowerCase();
  return PLACES[code] ?? (/^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() || key);
}

/** Command on macOS, Control elsewhere, and only that one of the two. */
export const hasShortcutModifier = (
  event: Pick<KeyboardEvent, "metaKey" | "ctrlKey">,
  os: string,
): boolean => (os === "mac" ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey);
