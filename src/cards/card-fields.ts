import { oneLine } from "../base/cut-text.ts";
import { isRecord } from "../base/is-record.ts";
import { UUID } from "../base/uuid.ts";
import type { CardText, Pair } from "./card-shape.ts";

/** How the fields of a card from the server are read. What can't be used is undefined: the caller decides what that costs. */

export const CARD_ID = /^[A-Za-z0-9][A-Za-z0-9._:-]{0,63}$/;
export const CARD_TYPE = /^[a-z][a-z0-9_]{1,39}$/;
export const MOMENT = /^\d{1,3}:[0-5]\d$/;
export const DATE = /^\d{4}-\d{2}-\d{2}$/;
export const ANSWER_ID = /^[a-z0-9][a-z0-9_-]{0,31}$/;
/** The answers that open a collapsed card and fold it again. */
const RESERVED = ["expand", "collapse"];

/** The longest texts; longer ones are cut. */
export const MAX = {
  tag: 32,
  title: 240,
  text: 600,
  row: 160,
  label: 40,
  item: 240,
  quote: 400,
  speaker: 60,
  meetingTitle: 120,
  to: 60,
} as const;

export function matching(pattern: RegExp, value: unknown): string | undefined {
  return typeof value === "string" && pattern.test(value) ? value : undefined;
}

export const uuid = (value: unknown): string | undefined => matching(UUID, value)?.toLowerCase();
const optionId = (value: unknown): string | undefined => matching(ANSWER_ID, value);

/** The id of an action or of a block of choices. */
export function actionId(value: unknown): string | undefined {
  const id = optionId(value);
  return id && !RESERVED.includes(id) ? id : undefined;
}

export function pair(value: unknown, most: number): Pair | undefined {
  if (!isRecord(value)) return undefined;
  const [ar, en] = [oneLine(value.ar, most), oneLine(value.en, most)];
  return ar || en ? { ar: ar || en, en: en || ar } : undefined;
}

export function text(value: unknown, most: number): CardText | undefined {
  return oneLine(value, most) || pair(value, most);
}

/** The first entries of a list; those after them are ignored even when these are of no use. */
export function first(most: number, list: unknown): unknown[] {
  return Array.isArray(list) ? list.slice(0, most) : [];
}

/** The options that have an id of their own and a label. */
export function options<Label>(
  given: readonly unknown[],
  labelOf: (value: unknown, most: number) => Label | undefined,
): { id: string; label: Label }[] {
  const kept = new Map<string, Label>();
  for (const option of given) {
    if (!isRecord(option)) continue;
    const [id, label] = [optionId(option.id), labelOf(option.label, MAX.label)];
    if (id && label && !kept.has(id)) kept.set(id, label);
  }
  return [...kept].map(([id, label]) => ({ id, label }));
}
