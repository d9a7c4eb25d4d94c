import { isRecord } from "../../base/is-record.ts";

/** A field of a form: dots in its name make records in records. */
type PayloadField = { k: string; v: unknown };

const UNSAFE = ["", "__proto__", "constructor", "prototype"];

/** What an action carries: the pressed control's own payload, with the fields of its form. */
export function buildPayload(base: unknown, fields: readonly PayloadField[]): Record<string, unknown> {
  const payload: Record<string, unknown> = isRecord(base) ? structuredClone(base) : {};
  for (const { k, v } of fields) {
    const path = k.split(".");
    if (path.some((part) => UNSAFE.includes(part))) continue;
    const last = path.pop()!;
    let into = payload;
    for (const part of path) {
      const there = into[part];
      const next = isRecord(there) ? there : {};
      into[part] = next;
      into = next;
    }
    into[last] = v;
  }
  return payload;
}
