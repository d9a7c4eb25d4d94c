import type { CardBlock, CardText, ServerCard } from "../../cards/card-shape.ts";
import { pick } from "../../cards/card-text.ts";
import { COMMON } from "../../words/common.ts";
import type { Language } from "../../words/language.ts";
import { icon } from "../icons.ts";
import { plainDate } from "./plain-date.ts";
import { nowOf } from "./shared-pieces.ts";
import { control, esc, sayText, t, type Ui } from "./toolkit.ts";

/* What a server's card says, block by block. */

/** Where the card stands, as far as its blocks need to know. */
export type BlockPlace = {
  ui: Ui;
  lang: Language;
  meetingId: string;
  /** Nothing can be answered. */
  readOnly: boolean;
  /** On paper nothing is a button. */
  print: boolean;
};

/** The server's own words know their language; what people said reads as it was written. */
export const words = (text: CardText | undefined, lang: Language, cls?: string): string =>
  typeof text === "string" ? t(text, cls) : sayText(pick(text, lang), { lang }, cls);

/** A long text is cut after a few lines: where the pointer rests on it, it shows whole. */
const whole = (text: CardText, lang: Language): string => {
  const said = typeof text === "string" ? text : pick(text, lang);
  return said.length > 90 ? ` title="${esc(said)}"` : "";
};

export const ltr = (text: string | undefined, cls = ""): string =>
  text ? `<span${cls && ` class="${cls}"`} dir="ltr">${esc(text)}</span>` : "";

export function blockHtml(block: CardBlock, card: ServerCard, place: BlockPlace): string {
  const { lang } = place;
  switch (block.t) {
    case "title":
      return `<p class="xc-title"${whole(block.text, lang)}>${words(block.text, lang, "cut")}</p>`;
    case "text":
      return `<p class="xc-text${block.muted ? " muted" : ""}"${whole(block.text, lang)}>${words(block.text, lang, "cut")}</p>`;
    case "rows":
      return `<dl class="xc-rows">${block.rows
        .map(({ k, v }) => `<dt>${words(k, lang)}</dt><dd${whole(v, lang)}>${words(v, lang, "cut")}</dd>`)
        .join("")}</dl>`;
    case "list": {
      const tag = block.ordered ? "ol" : "ul";
      const items = block.items.map((item) => `<li${whole(item, lang)}>${words(item, lang, "cut")}</li>`);
      return `<${tag} class="xc-list">${items.join("")}</${tag}>`;
    }
    case "quote": {
      const label = block.label ? `<figcaption>${words(block.label, lang)}</figcaption>` : "";
      const by = [block.speaker && `<bdi>${esc(block.speaker)}</bdi>`, ltr(block.at)].filter(Boolean);
      return `<figure class="xc-quote">${label}<blockquote${block.muted ? ' class="muted"' : ""}${whole(block.text, lang)}>${words(block.text, lang, "cut")}</blockquote>${
        by.length > 0 ? `<p class="xc-by">${by.join(" · ")}</p>` : ""
      }</figure>`;
    }
    case "choices":
      return choicesHtml(block, card, place);
    case "source":
      return sourceHtml(block, place);
  }
}

type Block<Kind extends CardBlock["t"]> = Extract<CardBlock, { t: Kind }>;

function choicesHtml(block: Block<"choices">, card: ServerCard, place: BlockPlace): string {
  const given = card.answers.find((answer) => answer.action === block.id);
  const chips = block.options.map(({ id, label }) => {
    const isChosen = given?.option === id;
    const cls = `xc-chip${isChosen ? " on" : given ? " dim" : ""}`;
    const html = `${isChosen ? icon("check", 14) : ""}${words(label, place.lang)}`;
    if (place.print) return `<span class="${cls}">${html}</span>`;
    if (place.readOnly)
      return `<button type="button" class="${cls}" aria-pressed="${isChosen}" disabled>${html}</button>`;
    const payload = {
      meetingId: place.meetingId,
      cardId: card.id,
      type: card.type,
      action: block.id,
      option: id,
    };
    return control(html, "card:answer", payload, {
      cls,
      pressed: isChosen,
      disabled: given !== undefined,
      more: { "data-leave": "t" },
    });
  });
  return `<div class="xc-choices" role="group">${chips.join("")}</div>`;
}

/** Another meeting that the card rests on. */
function sourceHtml(block: Block<"source">, place: BlockPlace): string {
  const label = block.label ? words(block.label, place.lang) : "";
  const title = block.title ? t(block.title, "cut") : t(COMMON.untitled[place.lang], "cut");
  const date = plainDate(block.date, place.lang, nowOf(place.ui));
  const html = `${icon("history", 16)}${label}${title}${date && `<bdi>${esc(date)}</bdi>`}`;
  if (place.print) return `<p class="xc-source">${html}</p>`;
  const payload = { meetingId: block.meetingId };
  return control(`${html}${icon("forward", 12, "turns")}`, "card:open", payload, { cls: "xc-source" });
}
