import { parsePayload } from "../views/toolkit.ts";

/** A control as the page reads it back from the markup. */
export type Control = {
  action: string;
  payload: Record<string, unknown>;
  /** The words on it, without its icons. */
  words: string;
  attributes: Record<string, string>;
};

const plain = (text: string): string =>
  text
    .replaceAll("&lt;", "<")
    .replaceAll("&gt;", ">")
    .replaceAll("&quot;", '"')
    .replaceAll("&#39;", "'")
    .replaceAll("&#96;", "`")
    .replaceAll("&amp;", "&");

/** All that a screen offers to press, in its order. */
export function controlsOf(html: string): Control[] {
  return [...html.matchAll(/<(button|a|summary|input)\b([^>]*)>(?:(.*?)<\/\1>)?/gs)].flatMap((match) => {
    const attributes = Object.fromEntries(
      [...match[2]!.matchAll(/([\w-]+)(?:="([^"]*)")?/g)].map((one) => [one[1], plain(one[2] ?? "")]),
    );
    const action = attributes["data-a"] ?? attributes["data-change"];
    if (!action) return [];
    return [
      {
        action,
        payload: parsePayload(attributes["data-p"]),
        words: wordsOf(match[3] ?? ""),
        attributes,
      },
    ];
  });
}

/** What can be read on a screen, in one line. */
export const wordsOf = (html: string): string =>
  plain(
    html
      .replace(/<svg.*?<\/svg>/gs, "")
      .replace(/<\/(p|h\d|li|div|section|button|dt|dd)>/g, " ")
      .replace(/<[^>]*>/g, ""),
  )
    .replace(/\s+/g, " ")
    .trim();
