/**
 * Messages between a page in Chromium and the main process travel as text, which carries no bytes: those go beside it, and
 * a mark holds their place. No name that a program gives to a field begins with a zero character.
 */
type Packed = { json: string; bytes: string[] };
const MARK = "\0bytes";

export function pack(value: unknown): string {
  const bytes: string[] = [];
  const json = JSON.stringify(value, function (this: Record<string, unknown>, key, shown) {
    // Some kinds of bytes have already been turned into something else in `shown`.
    const found = bytesOf(this[key]);
    return found ? { [MARK]: bytes.push(toBase64(found)) - 1 } : shown;
  });
  return JSON.stringify({ json, bytes } satisfies Packed);
}

export function unpack(text: string): unknown[] {
  const { json, bytes }: Packed = JSON.parse(text);
  if (bytes.length === 0) return JSON.parse(json);
  return JSON.parse(json, (_, value) =>
    value !== null && typeof value === "object" && MARK in value
      ? fromBase64(bytes[value[MARK]] ?? "")
      : value,
  );
}

/** What the packaged shell refuses, or hands on in another way, is refused here too, where tests see it. */
function bytesOf(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value;
  if (typeof value === "function")
    throw new Error("A function can't cross between a page and the main process.");
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value))
    throw new Error("Only Uint8Array carries bytes between a page and the main process.");
  return null;
}

const AT_ONCE = 0x8000;

function toBase64(bytes: Uint8Array): string {
  let text = "";
  for (let at = 0; at < bytes.length; at += AT_ONCE)
    text += String.fromCharCode(...bytes.subarray(at, at + AT_ONCE));
  return btoa(text);
}

function fromBase64(text: string): Uint8Array {
  const raw = atob(text);
  const bytes = new Uint8Array(raw.length);
  for (let i = 0; i < raw.length; i++) bytes[i] = raw.charCodeAt(i);
  return bytes;
}
