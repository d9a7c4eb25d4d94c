import type { CardAction, ServerCard } from "../../cards/card-shape.ts";
import { pick } from "../../cards/card-text.ts";
import { leaveSide } from "../../cards/leave-side.ts";
import { COMMON } from "../../words/common.ts";
import { icon } from "../icons.ts";
import { type BlockPlace, words } from "./card-blocks.ts";
import { glyph } from "./card-glyph.ts";
import { control, esc, type Options, sayText, type ViewAction } from "./toolkit.ts";

/* The buttons of a server's card: which show, which wait behind "Show more", and what each one sends. */

export type ActionPlace = BlockPlace & {
  /** The card can be swiped: its arrow keys are told. */
  canSwipe: boolean;
  /** A native form stands in the card, and its fields go with the main answer. */
  hasForm: boolean;
  /** The open menu of the window: a card's id, a bar, and the menu's name. */
  menu: string | null;
};

export const wasGiven = (card: ServerCard, action: string): boolean =>
  card.answers.some((answer) => answer.action === action);

/** With an icon and nothing that must be read, the icon is enough. */
export const isIconOnly = (action: CardAction): boolean =>
  action.icon !== undefined &&
  (action.do === "dismiss" || action.do === "snooze" || action.do === "copy" || action.role !== "primary");

type Form = "icon" | "labelled" | "item";

/** What a press asks for. */
function pressOf(
  action: CardAction,
  card: ServerCard,
  meetingId: string,
  takesBack: boolean,
): [name: ViewAction, payload: Record<string, unknown>] {
  if (action.do === "copy") return ["card:copy", { meetingId, cardId: card.id }];
  if (action.do === "open_meeting") return ["card:open", { meetingId: action.meetingId }];
  const answer = { meetingId, cardId: card.id, type: card.type, action: action.id };
  if (takesBack) return ["card:answer", { ...answer, undo: true }];
  if (action.do === "answer" && action.options) return ["card:menu", { cardId: card.id, menu: action.id }];
  return ["card:answer", answer];
}

function actionHtml(action: CardAction, card: ServerCard, place: ActionPlace, form: Form): string {
  const { lang } = place;
  const label = pick(action.label, lang);
  const isGiven = action.do === "answer" && wasGiven(card, action.id);
  const canChange = action.do === "answer" && Boolean(action.toggle || action.options);
  const [name, payload] = pressOf(action, card, place.meetingId, isGiven && canChange);
  const answers = name === "card:answer" && !(isGiven && canChange);
  const arrow = place.canSwipe ? arrowOf(card, action.id, lang) : undefined;
  const shared: Options = {
    disabled: isGiven && !canChange,
    collect: place.hasForm && answers && action.role === "primary",
    ...((isGiven || canChange) && { pressed: isGiven }),
    more: {
      "data-leave": (answers && !isGiven && leaveSide(card, action.id)) || undefined,
      "aria-keyshortcuts": arrow && `Arrow${arrow}`,
    },
  };
  if (form === "item")
    return control(
      `${action.icon ? glyph(action.icon) : ""}${sayText(label || action.id, { lang })}`,
      name,
      payload,
      { ...shared, cls: "xitem", more: { ...shared.more, role: "menuitem" } },
    );
  if (form === "icon")
    return control(glyph(action.icon!, "", 18), name, payload, {
      ...shared,
      cls: isGiven ? "icbtn on" : "icbtn",
      title: label || action.id,
      aria: label || action.id,
    });
  const look = `pbtn ${action.role === "primary" ? "dark" : "out"}${isGiven ? " on" : ""}`;
  const html = `${isGiven ? icon("check", 14) : ""}${sayText(label, { lang })}`;
  return control(html, name, payload, {
    ...shared,
    cls: look,
    ...(arrow && { title: arrow === "Right" ? "→" : "←" }),
  });
}

/** The key that does what a swipe does: a card leaves towards the end of the line, or back to its beginning. */
function arrowOf(card: ServerCard, action: string, lang: string): "Left" | "Right" | undefined {
  const isPositive = card.swipe?.positive.action === action;
  if (!isPositive && card.swipe?.negative.action !== action) return undefined;
  return isPositive === (lang === "ar") ? "Left" : "Right";
}

/** Two labelled buttons and two icons at most; the others wait behind one more. A head's buttons leave no gap. */
export function actionsHtml(
  actions: readonly CardAction[],
  card: ServerCard,
  place: ActionPlace,
  where: "row" | "head",
): string {
  if (actions.length === 0) return "";
  const icons = actions.filter(isIconOnly);
  const labelled = actions.filter((action) => !isIconOnly(action));
  const secondary = labelled.filter((action) => action.role !== "primary");
  const primary = labelled.filter((action) => action.role === "primary");
  const shownLabels =
    labelled.length <= 2
      ? [...secondary, ...primary]
      : primary[0]
        ? [...secondary.slice(0, 1), primary[0]]
        : secondary.slice(0, 2);
  const shown = [...icons.slice(0, 2), ...shownLabels];
  const hidden = actions.filter((action) => !shown.includes(action));
  return [
    ...icons.slice(0, 2).map((action) => actionHtml(action, card, place, "icon")),
    where === "row" ? '<span class="grow"></span>' : "",
    ...shownLabels.map((action) => actionHtml(action, card, place, "labelled")),
    hidden.length > 0 ? overflowHtml(hidden, card, place) : "",
  ].join("");
}

function overflowHtml(hidden: readonly CardAction[], card: ServerCard, place: ActionPlace): string {
  const name = COMMON.showMore[place.lang];
  const isOpen = place.menu === `${card.id}|more`;
  const button = control(
    icon("dots", 16),
    "card:menu",
    { cardId: card.id, menu: "more" },
    {
      cls: "icbtn",
      title: name,
      aria: name,
      more: { "aria-haspopup": "menu", "aria-expanded": String(isOpen) },
    },
  );
  const items = isOpen ? hidden.map((action) => actionHtml(action, card, place, "item")).join("") : "";
  return `${button}${isOpen ? `<div class="xlist xc-menu" role="menu">${items}</div>` : ""}`;
}

/** The options of an answer that asks for one, in the place of the buttons. */
export function pickerHtml(
  action: Extract<CardAction, { do: "answer" }>,
  card: ServerCard,
  { lang, meetingId }: ActionPlace,
): string {
  const answer = { meetingId, cardId: card.id, type: card.type, action: action.id };
  const options = (action.options ?? []).map(({ id, label }) =>
    control(words(label, lang), "card:answer", { ...answer, option: id }, { cls: "reason" }),
  );
  const question = action.label ? `<p>${words(action.label, lang)}</p>` : "";
  const cancel = control(
    sayText(COMMON.cancel[lang], { lang }),
    "card:menu",
    { cardId: card.id, menu: action.id },
    { cls: "link" },
  );
  const name = pick(action.label, lang) || action.id;
  return `<div class="xc-pick reasons" role="group" aria-label="${esc(name)}">${question}${options.join("")}${cancel}</div>`;
}
