import type { MeetingImportBody } from "../../src/client/index.ts";
import type { Language } from "../../src/words/language.ts";

type Sample = { title: string; daysAgo: number; decision: string };
type Week = {
  person: string;
  /** The meeting whose minutes are shown. */
  shown: Sample &
    Required<Pick<NonNullable<MeetingImportBody["summary"]>, "summary" | "attendees">> & {
      tasks: { task: string; owner: string; inDays: number }[];
      topics: { title: string; summary: string; startSec: number }[];
      open: string[];
      tags: string[];
    };
  others: Sample[];
};

/** A week of somebody's meetings, for pictures of the application. */
export const WEEK: Record<Language, Week> = {
  en: {
    person: "Sarah Haddad",
    shown: {
      title: "Card payments for the shop",
      daysAgo: 0,
      decision: "Card payments open on the first of March, first for the ten largest customers.",
      summary:
        "The shop takes card payments from March. The ten largest customers try them first, so that support can help each of them by phone. The others follow once two weeks have passed without a failed payment.",
      attendees: ["Sarah Haddad", "Omar Nasser", "Lina Farah"],
      tasks: [
        { task: "Write to the ten largest customers", owner: "Sarah", inDays: 2 },
        { task: "Agree the fees with the bank", owner: "Omar", inDays: 5 },
        { task: "Try a refund from start to end", owner: "Lina", inDays: 7 },
      ],
      topics: [
        { title: "Who begins", summary: "Ten customers make up half of all orders.", startSec: 40 },
        { title: "Fees", summary: "The bank asks for 1.9 percent; 1.5 is within reach.", startSec: 610 },
      ],
      open: ["Who answers customers at the weekend?"],
      tags: ["payments", "shop"],
    },
    others: [
      { title: "Budget for the spring", daysAgo: 1, decision: "Travel costs fall by a tenth." },
      { title: "Interview questions", daysAgo: 2, decision: "Every candidate gets the same five questions." },
      { title: "Moving the office", daysAgo: 4, decision: "The move waits until the summer." },
    ],
  },
  ar: {
    person: "سارة حداد",
    shown: {
      title: "الدفع بالبطاقة في المتجر",
      daysAgo: 0,
      decision: "يبدأ الدفع بالبطاقة في الأول من مارس، لأكبر عشرة عملاء أولًا.",
      summary:
        "يقبل المتجر الدفع بالبطاقة ابتداءً من مارس. يجرّبه أكبر عشرة عملاء أولًا ليتمكن فريق الدعم من مساعدة كل منهم هاتفيًا، ثم يتبعهم الباقون بعد أسبوعين دون أي عملية دفع فاشلة.",
      attendees: ["سارة حداد", "عمر ناصر", "لينا فرح"],
      tasks: [
        { task: "مراسلة أكبر عشرة عملاء", owner: "سارة", inDays: 2 },
        { task: "الاتفاق مع البنك على الرسوم", owner: "عمر", inDays: 5 },
        { task: "تجربة استرداد المبلغ من البداية إلى النهاية", owner: "لينا", inDays: 7 },
      ],
      topics: [
        { title: "من يبدأ أولًا", summary: "نصف الطلبات يأتي من عشرة عملاء.", startSec: 40 },
        { title: "الرسوم", summary: "يطلب البنك 1.9 بالمئة، ويمكن الوصول إلى 1.5.", startSec: 610 },
      ],
      open: ["من يرد على العملاء في عطلة نهاية الأسبوع؟"],
      tags: ["الدفع", "المتجر"],
    },
    others: [
      { title: "ميزانية الربيع", daysAgo: 1, decision: "تنخفض مصاريف السفر بنسبة العُشر." },
      { title: "أسئلة المقابلات", daysAgo: 2, decision: "يجيب كل مرشح عن الأسئلة الخمسة نفسها." },
      { title: "نقل المكتب", daysAgo: 4, decision: "يؤجَّل النقل إلى الصيف." },
    ],
  },
};
