import type { Language } from "../../words/language.ts";
import type { CommitmentDraft, RecapView, ShareNote, ShareSheetView, UpdateView } from "../state/index.ts";
import { home } from "./home-samples.ts";
import { minutes } from "./minutes-samples.ts";
import { type Sample, type Samples, sample, words } from "./sample.ts";

const share = (lang: Language, change: Partial<ShareSheetView> = {}): Sample => {
  const say = words(lang);
  const person = { kind: "member", inMeeting: false, recentId: null } as const;
  const sheet: ShareSheetView = {
    meetingId: "m1",
    status: "ready",
    items: [
      { id: "s1", kind: "member", name: say("Omar Saleh", "عمر صالح"), email: "omar@orrin.example" },
      { id: "s2", kind: "email", name: null, email: "daniel@gulfcarrier.example" },
    ],
    limit: 50,
    outsideAllowed: true,
    q: "",
    error: null,
    justShared: false,
    resent: false,
    undo: false,
    busy: false,
    org: { id: "o1", name: say("Orrin", "أورين"), kind: "company" },
    suggestions: {
      recent: [
        {
          ...person,
          ref: "r1",
          recentId: "q1",
          name: say("Sara Alomari", "سارة العمري"),
          email: "sara@orrin.example",
        },
      ],
      colleagues: [
        { ...person, ref: "r2", name: say("Faisal Otaibi", "فيصل العتيبي"), email: "faisal@orrin.example" },
      ],
      attendees: [{ ...person, ref: "", kind: "email", name: null, email: "hala@najd.example", local: true }],
    },
    noMatch: false,
    ...change,
  };
  return sample(lang, { view: "meeting", home: home(lang), meeting: minutes(lang), share: sheet });
};

const recap = (lang: Language, change: Partial<RecapView> = {}): Sample => {
  const say = words(lang);
  const sheet: RecapView = {
    meetingId: minutes(lang).id,
    lang,
    phase: "ready",
    text: say(
      `Hello everyone,

Here is what we agreed on Wednesday 25 November about the Riyadh warehouse:

• We open on 14 December with one loading dock, and run one shift until the end of January.
• The first four containers stay in Dammam until the second dock is handed over.

Who does what:
• Omar sends the landlord the revised handover date by Sunday 29 November.
• Hala books the Civil Defence inspection today.

Maha`,
      `مرحبًا جميعًا،

هذا ما اتفقنا عليه يوم الأربعاء 25 نوفمبر بشأن مستودع الرياض:

• نفتتح في 14 ديسمبر برصيف تحميل واحد، ونعمل بوردية واحدة حتى نهاية يناير.
• تبقى أول أربع حاويات في الدمام حتى تسليم الرصيف الثاني.

المهام:
• يرسل عمر إلى المالك موعد التسليم المعدّل قبل الأحد 29 نوفمبر.
• تحجز هالة موعد معاينة الدفاع المدني اليوم.

مها`,
    ),
    subject: say("Recap: opening date", "ملخص: موعد الافتتاح"),
    copied: false,
    ...change,
  };
  return sample(lang, { view: "meeting", home: home(lang), meeting: minutes(lang), recap: sheet });
};

const update = (lang: Language, change: Partial<UpdateView> = {}): Sample =>
  sample(lang, {
    home: home(lang),
    update: {
      phase: "available",
      required: false,
      version: "1.4.0",
      notes: { en: ["Faster search"], ar: ["بحث أسرع"] },
      canUpdate: true,
      progress: null,
      error: null,
      ...change,
    },
  });

const draft = (lang: Language, change: Partial<CommitmentDraft> = {}): Sample => {
  const say = words(lang);
  const otDraft: CommitmentDraft = {
    id: "c3",
    status: "ready",
    subject: say("Revised quote", "عرض السعر المعدّل"),
    body: say(
      "Hello Sara,\n\nThe revised quote is attached: one loading dock from 14 December, the second one from the day it is handed over.\n\nThank you,\nMaha",
      "مرحبًا سارة،\n\nعرض السعر المعدّل مرفق: رصيف تحميل واحد ابتداءً من 14 ديسمبر، والثاني من يوم تسليمه.\n\nشكرًا لك،\nمها",
    ),
    ...change,
  };
  return sample(lang, { home: home(lang), otDraft });
};

const note = (lang: Language, kind: ShareNote["kind"], change: Partial<ShareNote> = {}): Sample => {
  const say = words(lang);
  const org = { id: "o1", name: say("Orrin", "أورين"), kind: "company" } as const;
  return sample(lang, { home: home(lang), shareNote: { kind, org, name: say("Omar", "عمر"), ...change } });
};

export const sheetSamples: Samples = {
  "share: people": (lang) => share(lang),
  "share: loading": (lang) => share(lang, { status: "loading", items: [] }),
  "share: refused": (lang) => share(lang, { error: "outsideOff", q: "a@b.example", justShared: true }),
  "share: removed": (lang) => share(lang, { undo: true }),
  "share: shared": (lang) => share(lang, { justShared: true, busy: true }),
  "share: no match": (lang) =>
    share(lang, {
      q: words(lang)("Nora", "نورة"),
      noMatch: true,
      suggestions: { recent: [], colleagues: [], attendees: [] },
    }),
  "share note: added": (lang) => note(lang, "added", { undo: { op: "unfile" } }),
  "share note: taken away": (lang) => note(lang, "revoked"),
  "share note: failed": (lang) => note(lang, "addFailed"),
  "recap: ready": (lang) => recap(lang),
  "recap: being written": (lang) => recap(lang, { phase: "drafting", text: "", subject: "" }),
  "recap: failed": (lang) => recap(lang, { phase: "failed", text: "", subject: "" }),
  "recording notice: first": (lang) => sample(lang, { recordNotice: { mode: "first" } }),
  "recording notice: read again": (lang) => sample(lang, { recordNotice: { mode: "read" } }),
  "update: offered": (lang) => update(lang),
  "update: required": (lang) => update(lang, { required: true, phase: "downloading", progress: 40 }),
  "update: failed": (lang) => update(lang, { phase: "failed", error: "checksum" }),
  "mail draft: ready": (lang) => draft(lang),
  "mail draft: being written": (lang) => draft(lang, { status: "loading", subject: "", body: "" }),
  "mail draft: failed": (lang) => draft(lang, { status: "error", subject: "", body: "" }),
};
