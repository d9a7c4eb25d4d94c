import { oneLine } from "../base/cut-text.ts";
import { isRecord } from "../base/is-record.ts";
import { actionId, DATE, first, MAX, MOMENT, matching, options, pair, text, uuid } from "./card-fields.ts";
import type { CardBlock } from "./card-shape.ts";

/** One block of a card, or undefined when it can't be drawn. */
export function parseBlock(given: unknown): CardBlock | undefined {
  if (!isRecord(given)) return undefined;
  switch (given.t) {
    case "title": {
      const title = text(given.text, MAX.title);
      return title ? { t: "title", text: title } : undefined;
    }
    case "text": {
      const words = text(given.text, MAX.text);
      return words ? { t: "text", text: words, muted: given.muted === true } : undefined;
    }
    case "rows":
      return rowsOf(given);
    case "list": {
      const items = first(6, given.items).flatMap((item) => text(item, MAX.item) ?? []);
      return items.length > 0 ? { t: "list", items, ordered: given.ordered === true } : undefined;
    }
    case "quote":
      return quoteOf(given);
    case "choices": {
      const [id, choices] = [actionId(given.id), options(first(4, given.options), text)];
      return id && choices.length >= 2 ? { t: "choices", id, options: choices } : undefined;
    }
    case "source":
      return sourceOf(given);
    default:
      return undefined;
  }
}

type Given = Record<string, unknown>;

function rowsOf(given: Given): CardBlock | undefined {
  const rows = first(6, given.rows).flatMap((row) => {
    if (!isRecord(row)) return [];
    const [k, v] = [text(row.k, MAX.label), text(row.v, MAX.row)];
    return k && v ? [{ k, v }] : [];
  });
  return rows.length > 0 ? { t: "rows", rows } : undefined;
}

function quoteOf(given: Given): CardBlock | undefined {
  const words = text(given.text, MAX.quote);
  const speaker = oneLine(given.speaker, MAX.speaker);
  const at = matching(MOMENT, given.at);
  const label = pair(given.label, MAX.label);
  return words
    ? {
        t: "quote",
        text: words,
        muted: given.muted === true,
        ...(speaker && { speaker }),
        ...(at && { at }),
        ...(label && { label }),
      }
    : undefined;
}

function sourceOf(given: Given): CardBlock | undefined {
  const meetingId = uuid(given.meetingId);
  const date = matching(DATE, given.date);
  const label = pair(given.label, MAX.label);
  return meetingId
    ? {
        t: "source",
        meetingId,
        title: oneLine(given.title, MAX.meetingTitle),
        ...(date && { date }),
        ...(label && { label }),
      }
    : undefined;
}
