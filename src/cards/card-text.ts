import type { Language } from "../words/language.ts";
import type { CardBlock, CardText, ServerCard } from "./card-shape.ts";

/**
 * The words to show for any text of a card, its buttons' labels too: the server's own wording in the window's language,
 * and what people said as they said it.
 */
export function pick(text: CardText | null | undefined, lang?: Language): string {
  if (typeof text === "string") return text;
  return (lang === "ar" && text?.ar) || text?.en || text?.ar || "";
}

/**
 * What Copy puts on the clipboard: what the card says, line by line. Its tag, who said it and when, and all that can be
 * pressed stay out.
 */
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
