import type { Language } from "../../words/language.ts";
import { dmKey, type MeetingView } from "../state/index.ts";
import { home } from "./home-samples.ts";
import { cards } from "./live-samples.ts";
import { at, type Sample, type Samples, sample, words } from "./sample.ts";

export const minutes = (lang: Language, change: Partial<MeetingView> = {}): MeetingView => {
  const say = words(lang);
  const faisal = say("Faisal Otaibi", "فيصل العتيبي");
  const omar = say("Omar Saleh", "عمر صالح");
  const hala = say("Hala Zamir", "هالة زامر");
  return {
    id: "20261125-1330",
    serverId: "m1",
    remote: false,
    hasTranscript: true,
    title: say("Riyadh warehouse: opening date", "مستودع الرياض: موعد الافتتاح"),
    startedAt: at("11-25", "13:30"),
    orgName: say("Orrin", "أورين"),
    orgId: "o1",
    elapsed: 2460,
    lang: lang === "ar" ? "ar" : "en",
    decisionLine: null,
    decisions: [
      say(
        "Open the Riyadh warehouse on 14 December with one loading dock.",
        "افتتاح مستودع الرياض في 14 ديسمبر برصيف تحميل واحد.",
      ),
      say("Take the first four containers to Dammam.", "إرسال أول أربع حاويات إلى الدمام."),
      say("Run one shift until the end of January.", "العمل بوردية واحدة حتى نهاية يناير."),
    ],
    decisionsBy: ["A", "B", null],
    decisionHistory: [
      {
        index: 0,
        status: "changed",
        prior: {
          meetingId: "m8",
          priorKey: "0123456789abcdef",
          title: say("Warehouse plan", "خطة المستودع"),
          startedAt: at("11-03", "10:00"),
          text: say("Open on 1 December with both docks.", "الافتتاح في 1 ديسمبر بالرصيفين."),
          confidence: "linked",
          relation: "changed",
        },
      },
    ],
    speakers: {
      state: "ready",
      list: [
        { key: "A", name: faisal },
        { key: "B", name: omar },
        { key: "C", name: hala, auto: true },
        { key: "D" },
      ],
      canName: true,
      invitees: [
        { name: hala, taken: false },
        { name: omar, taken: true },
      ],
      quotes: { D: [say("The upper floor stays closed.", "يبقى الطابق العلوي مغلقًا.")] },
    },
    topic: say(
      "What is still missing before the first container arrives",
      "ما ينقصنا قبل وصول الحاوية الأولى",
    ),
    summary: say(
      "The building is ready except for the second loading dock, which the landlord now promises for the end of December. The Civil Defence permit is the only paper still missing.",
      "المبنى جاهز ما عدا رصيف التحميل الثاني، الذي يَعِد المالك بتسليمه في نهاية ديسمبر. ولم يبقَ من الأوراق سوى تصريح الدفاع المدني.",
    ),
    attendees: [faisal, omar, hala],
    topicsDiscussed: [],
    tags: [say("warehouse", "مستودع"), say("riyadh", "الرياض")],
    risks: [
      say("Who signs the permit if Faisal is away?", "من يوقّع التصريح إذا كان فيصل مسافرًا؟"),
      say("The lease names a handover date but no penalty.", "يحدّد العقد موعد التسليم ولا ينص على غرامة."),
    ],
    topics: [
      {
        title: say("Handover of the second dock", "تسليم الرصيف الثاني"),
        summary: say(
          "The landlord offers 28 December and no compensation.",
          "يعرض المالك 28 ديسمبر من دون تعويض.",
        ),
        points: [say("The lease names the date.", "يحدّد العقد الموعد.")],
        speakers: [faisal, omar],
        outcome: say("Omar writes to the landlord.", "يكتب عمر إلى المالك."),
        startSec: 760,
      },
      {
        title: say("Night shift", "وردية الليل"),
        summary: say("One shift is enough.", "تكفي وردية واحدة."),
        points: [],
        speakers: [],
        outcome: "",
        startSec: 1690,
      },
    ],
    actionItems: [
      {
        index: 0,
        done: false,
        task: say("Send the landlord the revised handover date", "إرسال موعد التسليم المعدّل إلى المالك"),
        owner: omar,
        due: "2026-11-29",
        priority: "High",
      },
      {
        index: 1,
        done: false,
        task: say("Book the Civil Defence inspection", "حجز موعد معاينة الدفاع المدني"),
        owner: hala,
        due: "2026-11-25",
      },
      {
        index: 2,
        done: true,
        task: say("Ask the carrier for the storage terms", "طلب شروط التخزين من شركة الشحن"),
        owner: null,
        due: null,
      },
    ],
    followups: [
      {
        id: "f1",
        kind: "ask",
        tag: "for_you",
        lens: "finance",
        text: say("What does the landlord owe us?", "ما الذي يلتزم به المالك؟"),
      },
      {
        id: "f2",
        kind: "check",
        tag: "everyone",
        text: say("Two forklifts were ordered.", "طُلبت رافعتان شوكيتان."),
      },
    ],
    pending: null,
    overridable: false,
    error: "",
    errorCode: null,
    canRegenerate: true,
    silenceHint: null,
    canShare: true,
    canRecap: true,
    ...change,
  };
};

const view = (lang: Language, change: Partial<MeetingView> = {}, ui: Partial<Sample["ui"]> = {}): Sample => {
  const meeting = minutes(lang, change);
  const recent = home(lang).recent.map((row) =>
    row.id === meeting.serverId ? { ...row, title: meeting.title } : row,
  );
  return sample(lang, { view: "meeting", home: { ...home(lang), recent }, meeting }, ui);
};

const unwritten = {
  decisions: [],
  decisionsBy: [],
  decisionHistory: [],
  topic: "",
  summary: "",
  attendees: [],
  tags: [],
  risks: [],
  topics: [],
  actionItems: [],
  followups: [],
  canShare: false,
  canRecap: false,
} satisfies Partial<MeetingView>;

export const minutesSamples: Samples = {
  minutes: (lang) => view(lang, {}, { openTopics: { "20261125-1330:0": true } }),
  "minutes: on paper": (lang) => view(lang, {}, { print: true }),
  "minutes: shared with me": (lang) => {
    const by = words(lang)("Omar Saleh", "عمر صالح");
    return view(lang, {
      readOnly: true,
      remote: true,
      hasTranscript: false,
      canShare: false,
      canRecap: false,
      shared: { by, filedOrgId: null, inOrg: null },
    });
  },
  "minutes: reminders to confirm": (lang) => {
    const text = words(lang)("Send the landlord the revised date", "إرسال الموعد المعدّل إلى المالك");
    return view(lang, {
      justEnded: true,
      silenceHint: words(lang)("Ended after 5 quiet minutes.", "انتهى الاجتماع بعد 5 دقائق من الهدوء."),
      reminders: {
        items: [
          { id: "c1", text, at: at("11-29", "09:00"), atS: 754, checked: true },
          { id: "c2", text, at: null, atS: null, checked: false },
        ],
        health: true,
        quick: { todayAfterWork: null, tomorrowMorning: at("11-26", "09:00"), weekEnd: at("11-29", "09:00") },
      },
    });
  },
  "minutes: being prepared": (lang) =>
    view(lang, {
      ...unwritten,
      status: "summarizing",
      preparing: true,
      live: { phase: "preparing", platform: null, own: true, elapsed: 2460, at: 0, open: "page" },
    }),
  "minutes: not filed": (lang) => view(lang, { ...unwritten, pending: "unsorted" }),
  "minutes: waiting to be filed, recorded here": (lang) => view(lang, { ...unwritten, pending: "context" }),
  "minutes: consent wanted": (lang) => view(lang, { ...unwritten, pending: "cloud", overridable: true }),
  "minutes: kept on this computer": (lang) =>
    view(lang, { ...unwritten, pending: "local", overridable: true }),
  "minutes: failed": (lang) =>
    view(lang, {
      ...unwritten,
      error: "Summary failed: the server could not be reached. The transcript is saved; use Regenerate.",
    }),
  "minutes: too little speech": (lang) =>
    view(lang, { ...unwritten, errorCode: "not_enough_speech", error: "x" }),
  "minutes: a guest's": (lang) => view(lang, { guestCard: { limit: true }, canShare: false }),
  "minutes: server cards": (lang) =>
    view(lang, {
      cards: cards(lang),
      topics: [],
      topicsDiscussed: [words(lang)("December rent", "إيجار ديسمبر"), words(lang)("Madar", "مدار")],
      speakers: { ...minutes(lang).speakers!, state: "preparing", list: [] },
    }),
  "minutes: a speaker being named": (lang) =>
    view(lang, {}, { spk: { meetingId: "20261125-1330", key: "D", typed: "" } }),
  "minutes: an earlier decision's link just removed": (lang) => {
    const { state, ui } = view(lang);
    const key = dmKey("20261125-1330", "m8", "0123456789abcdef");
    return { state: { ...state, dmUnlink: { [key]: { phase: "undo" } } }, ui };
  },
  "minutes: an earlier decision's menu": (lang) =>
    view(
      lang,
      {},
      {
        ctxMenu: {
          id: "dm",
          dm: {
            meetingId: "20261125-1330",
            priorMeetingId: "m8",
            priorKey: "0123456789abcdef",
            where: "minutes",
          },
          x: 500,
          y: 300,
        },
      },
    ),
};
