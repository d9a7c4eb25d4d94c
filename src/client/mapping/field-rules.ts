import { cutText } from "../../base/cut-text.ts";
import { isRecord } from "../../base/is-record.ts";
import { oneOf } from "../../base/one-of.ts";
import type { Segment } from "../../record/index.ts";

/** The same rules hold in both directions: the server keeps what it is given, and other devices draw it. */

/** A text of at most so many characters; whatever is neither text nor number gives the empty text. */
export function str(value: unknown, most: number): string {
  return typeof value === "string" || typeof value === "number" ? cutText(String(value), most) : "";
}

/** The same for a field that may be absent: null for what is no text. */
export function textOrNull(value: unknown, most: number): string | null {
  return typeof value === "string" ? cutText(value, most) : null;
}

/** A number within its limits; what is none counts as 0. */
export function clamp(low: number, high: number, value: unknown): number {
  return Math.min(high, Math.max(low, Number.isFinite(value) ? (value as number) : 0));
}

export const atLeast0 = (value: unknown): number => clamp(0, Number.MAX_VALUE, value);

/** A moment as ISO text in UTC; what is none gives the epoch. */
export function iso(ms: unknown): string {
  const date = new Date(typeof ms === "number" ? ms : 0);
  return (Number.isNaN(date.getTime()) ? new Date(0) : date).toISOString();
}

export const LANGS = ["", "ar", "en", "mixed"] as const;

/** A meeting's language; empty while nobody knows it. */
export const lang = (value: unknown): (typeof LANGS)[number] => oneOf(LANGS, value) ?? "";

/** From a meeting's id on one side to its id on the other. */
export type IdMap =
  | ReadonlyMap<string, string>
  | Readonly<Record<string, string>>
  | ((id: string) => string | null | undefined);

export function lookup(ids: IdMap): (id: string) => string | undefined {
  if (typeof ids === "function") return (id) => ids(id) ?? undefined;
  if (ids instanceof Map) return (id) => ids.get(id);
  const table = isRecord(ids) ? (ids as Record<string, string>) : {};
  return (id) => (Object.hasOwn(table, id) ? table[id] : undefined);
}

/** A piece's number on the server: its own, or its place among the pieces. */
export function seqOf(piece: Pick<Segment, "i"> | { i?: unknown }, position: number): number {
  return Number.isInteger(piece.i) ? (piece.i as number) : position;
}

/** The entries of a list that are records; none of anything else. */
export function records(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}
