import type { Language } from "../words/language.ts";
import type { CardBlock, CardText, ServerCard } from "./card-shape.ts";

/** The side of a text that is shown; what people said has only one. */
export function pick(text: CardText | null | undefined, lang?: Language): string {
  if (typeof text === "string") return text;
  return (lang === "ar" && text?.ar) || text?.en || text?.ar || "";
}

/** What Copy puts on the clipboard: the card's own words, without its labels and buttons. Empty for what is no card. */
export function plain(card: Partial<Pick<ServerCard, "blocks">> | null | undefined, lang?: Language): string {
  return (card?.blocks ?? [])
    .flatMap((block) => linesOf(block, lang))
    .filter(Boolean)
    .join("\n");
}

function linesOf(block: CardBlock, lang: Language | undefined): string[] {
  switch (block.t) {
    case "title":
    case "text":
    case "quote":
      return [pick(block.text, lang)];
    case "rows":
      return block.rows.map(({ k, v }) => `${pick(k, lang)}: ${pick(v, lang)}`);
    case "list":
      return block.items.map((item, i) => (block.ordered ? `${i + 1}. ` : "") + pick(item, lang));
    default:
      return [];
  }
}
