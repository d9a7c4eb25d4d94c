import type { CardAction, CardBlock, ServerCard, Tone } from "../../cards/card-shape.ts";
import type { Language } from "../../words/language.ts";
import type { DrawnCard } from "../state/index.ts";
import { words } from "./sample.ts";

const pair = (en: string, ar: string) => ({ en, ar });
const label = (id: string, en: string, ar: string, more: object = {}): CardAction =>
  ({ id, role: "secondary", do: "answer", label: pair(en, ar), ...more }) as CardAction;
const THUMBS = [
  label("useful", "Useful", "مفيد", { toggle: true, icon: "thumb_up" }),
  label("not_useful", "Not useful", "غير مفيد", {
    icon: "thumb_down",
    options: [
      { id: "too_obvious", label: pair("Too obvious", "بديهي جدًا") },
      { id: "wrong_facts", label: pair("Wrong facts", "معلومات غير صحيحة") },
    ],
  }),
];
const ASKED = label("asked", "Mark asked", "تحديد كمطروح", { role: "primary", toggle: true });

/** A card in each tone, with every kind of block between them. */
export function everyCard(lang: Language): DrawnCard[] {
  const say = words(lang);
  const card = (
    id: string,
    tone: Tone,
    tag: ServerCard["tag"],
    blocks: CardBlock[],
    actions: CardAction[],
    more: Partial<ServerCard> = {},
  ): DrawnCard => ({
    v: 1,
    id,
    type: "question",
    tag,
    at: "31:42",
    state: "live",
    collapsed: false,
    answers: [],
    style: { tone, icon: "question", emphasis: "normal" },
    blocks,
    actions,
    ...more,
  });
  const title = (en: string, ar: string): CardBlock => ({ t: "title", text: say(en, ar) });
  return [
    card(
      "y1",
      "neutral",
      pair("Question", "سؤال"),
      [
        title(
          "What does the landlord owe us if the second dock isn’t ready by 14 December?",
          "ما الذي يلتزم به المالك إذا لم يجهز الرصيف الثاني في 14 ديسمبر؟",
        ),
        {
          t: "text",
          text: say("The lease names no penalty.", "لا ينص العقد على غرامة."),
          muted: false,
        },
      ],
      [...THUMBS, ASKED],
      { style: { tone: "neutral", icon: "question", emphasis: "strong" }, to: say("Omar", "عمر") },
    ),
    card(
      "y2",
      "success",
      pair("Advice", "نصيحة"),
      [
        title(
          "Ask the carrier to keep the containers in Dammam.",
          "اطلبوا من شركة الشحن إبقاء الحاويات في الدمام.",
        ),
      ],
      [
        THUMBS[0]!,
        label("later", "Later", "لاحقًا"),
        label("note", "Add to notes", "إضافة إلى الملاحظات"),
        ASKED,
      ],
      { style: { tone: "success", icon: "idea", emphasis: "normal" } },
    ),
    card(
      "y3",
      "warning",
      pair("Check", "تحقّق"),
      [
        title("How many forklifts does the site need?", "كم رافعة شوكية يحتاج الموقع؟"),
        {
          t: "choices",
          id: "pick",
          options: [
            { id: "two", label: pair("Two", "رافعتان") },
            { id: "three", label: pair("Three", "ثلاث") },
          ],
        },
      ],
      THUMBS,
      { style: { tone: "warning", icon: "check", emphasis: "normal" } },
    ),
    card(
      "y4",
      "insight",
      pair("Said earlier", "قيل سابقًا"),
      [
        {
          t: "quote",
          text: say("The upper floor stays closed.", "يبقى الطابق العلوي مغلقًا."),
          muted: false,
          speaker: say("Faisal Otaibi", "فيصل العتيبي"),
          at: "12:34",
        },
        {
          t: "rows",
          rows: [
            { k: say("Rent", "الإيجار"), v: say("From December", "من ديسمبر") },
            { k: say("Docks", "الأرصفة"), v: "2" },
          ],
        },
        {
          t: "list",
          items: [say("Permit", "التصريح"), say("Insurance", "التأمين")],
          ordered: true,
        },
      ],
      [],
      { style: { tone: "insight", icon: "quote", emphasis: "quiet" } },
    ),
    card(
      "y5",
      "info",
      pair("Question", "سؤال"),
      [title("Does the December rent start before the handover?", "هل يبدأ إيجار ديسمبر قبل التسليم؟")],
      [ASKED],
      {
        collapsed: true,
        state: "answered",
        answers: [{ action: "asked" }],
      },
    ),
  ];
}
