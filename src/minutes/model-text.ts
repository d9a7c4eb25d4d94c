import { isRecord } from "../base/is-record.ts";

/** A value from a model's answer as text. Models put a record where a text was asked: its first text counts. */
export function textOf(value: unknown): string {
  if (typeof value === "string") return value;
  if (typeof value === "number") return String(value);
  if (Array.isArray(value)) return value.map(textOf).filter(Boolean).join(", ");
  return isRecord(value) ? (Object.values(value).map(textOf).find(Boolean) ?? "") : "";
}

/** The texts of a list, trimmed and without empty ones; anything but a list is an empty one. */
export function textsOf(list: unknown): string[] {
  return (Array.isArray(list) ? list : []).map((item) => textOf(item).trim()).filter(Boolean);
}
