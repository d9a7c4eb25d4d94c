import type { Item } from "./items.ts";

/** An item as a card of schema version 1. */
export const cardOf = (item: Item) => (item.kind === "ask" ? questionCard(item) : answerCard(item));

function questionCard({ id, text, at, tap }: Item) {
  return {
    v: 1,
    id,
    type: "question",
    tag: { en: "Ask", ar: "اسأل" },
    style: { tone: "info", icon: "question" },
    at,
    collapsed: tap.expanded === undefined ? tap.asked === true : !tap.expanded,
    blocks: [{ t: "title", text }],
    actions: [
      { id: "asked", do: "answer", toggle: true, role: "primary", label: { en: "Mark asked", ar: "طُرح" } },
      { id: "not_useful", do: "dismiss", icon: "thumb_down" },
    ],
    answers: tap.asked ? [{ action: "asked" }] : [],
  };
}

/** A decision or a task waits until somebody says whether it holds. */
function answerCard({ id, kind, text, at, owner, due }: Item) {
  const isTask = kind === "task";
  const confirm = isTask ? { en: "Add to minutes", ar: "أضف إلى المحضر" } : { en: "Confirm", ar: "تأكيد" };
  const reject = isTask ? { en: "Ignore", ar: "تجاهل" } : { en: "Not decided", ar: "لم يُقرر" };
  const rows = [
    { k: { en: "Owner", ar: "المسؤول" }, v: owner },
    { k: { en: "Due", ar: "الموعد" }, v: due },
  ].filter(({ v }) => v);
  return {
    v: 1,
    id,
    type: kind,
    tag: isTask ? { en: "Task", ar: "مهمة" } : { en: "Decision", ar: "قرار" },
    style: { tone: "accent", icon: kind },
    at,
    blocks: [{ t: "title", text }, ...(rows.length > 0 ? [{ t: "rows", rows }] : [])],
    actions: [
      { id: "confirm", do: "answer", role: "primary", label: confirm },
      { id: "reject", do: "answer", label: reject },
    ],
    swipe: {
      positive: { action: "confirm", done: confirm },
      negative: { action: "reject", done: reject },
    },
  };
}
