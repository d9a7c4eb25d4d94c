import type { MeetingView } from "../../ui/index.ts";
import type { Language } from "../../words/language.ts";

/** The minutes of a long meeting: several pages on paper, with names and figures in both scripts. */
export const longMinutes = (lang: Language): MeetingView => ({
  id: "20261125-1330",
  serverId: "m1",
  remote: false,
  hasTranscript: true,
  startedAt: new Date(2026, 10, 25, 13, 30).toISOString(),
  orgId: "o1",
  elapsed: 6725,
  lang: "mixed",
  decisionLine: null,
  decisionsBy: ["A", "B", null, "C", "B", null],
  speakers: {
    state: "ready",
    list: [
      { key: "A", name: TEXT[lang].attendees[0]! },
      { key: "B", name: TEXT[lang].attendees[1]! },
      { key: "C", name: TEXT[lang].attendees[2]!, auto: true },
      { key: "D" },
    ],
    canName: true,
    invitees: [],
    quotes: {},
  },
  topicsDiscussed: [],
  pending: null,
  overridable: false,
  error: "",
  errorCode: null,
  canRegenerate: true,
  silenceHint: null,
  justEnded: true,
  ...TEXT[lang],
});

type Text = Pick<
  MeetingView,
  | "title"
  | "topic"
  | "orgName"
  | "decisions"
  | "summary"
  | "actionItems"
  | "attendees"
  | "topics"
  | "tags"
  | "risks"
  | "followups"
>;

const TEXT: Record<Language, Text> = {
  en: {
    title: "Regional warehouses 2027: sites, budget and opening dates",
    topic: "What opens first and what waits for the second quarter",
    orgName: "Orrin",
    decisions: [
      "Open the Riyadh warehouse on 14 December with one loading dock, and leave the upper floor until Civil Defence has inspected it.",
      "Take the first four containers to Dammam and hold them there until the second dock is handed over.",
      "Run one shift until the end of January, then look at the volume every week.",
      "Release the budget in two steps: 4,200,000 riyals in the first half, the rest after the second-quarter report.",
      "Lease eight vans instead of buying five.",
      "Leave the Madinah site to the board meeting in January.",
    ],
    summary:
      "The Riyadh building is ready except for the second loading dock, which the landlord now promises for the end of December. The team opens on time with one dock and keeps the early containers in Dammam, where storage is free for seven days. The group then went through the three sites for next year: Jeddah can be signed once the penalty for delay is in, Madinah needs a traffic study, and Abha waits for the second half. The budget covers the first step, but forklift prices have gone up by 12% since the last quote, so a second quote is needed before the end of the week.",
    actionItems: [
      {
        index: 0,
        done: false,
        task: "Send the landlord the revised handover date",
        owner: "Omar Saleh",
        due: "2026-11-29",
        priority: "High",
      },
      {
        index: 1,
        done: false,
        task: "Book the Civil Defence inspection",
        owner: "Hala Zamir",
        due: "2026-11-25",
      },
      {
        index: 2,
        done: false,
        task: "Ask the carrier for the storage terms in Dammam",
        owner: "Daniel Reed",
        due: null,
      },
      {
        index: 3,
        done: true,
        task: "Share the floor plan with the shift leads",
        owner: "Maha Alharbi",
        due: "2026-11-23",
      },
      {
        index: 4,
        done: false,
        task: "Ask Najd for a second forklift quote and hold it against Madar’s, with service and spare parts, not the price alone",
        owner: "Saad Aldosari",
        due: "2026-11-26",
        priority: "High",
      },
      {
        index: 5,
        done: false,
        task: "Add the penalty for delay to the Jeddah lease and send it to the lawyer",
        owner: "Faisal Otaibi",
        due: "2026-11-30",
      },
      {
        index: 6,
        done: false,
        task: "Commission the traffic study for the Madinah site",
        owner: "Abdulrahman Alshahrani",
        due: "2026-12-06",
      },
      {
        index: 7,
        done: false,
        task: "Plan the training of the first shift: safety, forklifts, the stock system",
        owner: "Noura Alqahtani",
        due: "2026-12-10",
      },
      {
        index: 8,
        done: false,
        task: "Send Gulf Carrier the container numbers",
        owner: "Daniel Reed",
        due: "2026-11-27",
      },
      {
        index: 9,
        done: false,
        task: "Update the opening schedule and share it with the branches",
        owner: "Layla Omran",
        due: null,
      },
    ],
    attendees: [
      "Faisal Otaibi",
      "Omar Saleh",
      "Hala Zamir",
      "Daniel Reed",
      "Maha Alharbi",
      "Layla Omran",
      "Saad Aldosari",
      "Abdulrahman Alshahrani",
      "Noura Alqahtani",
    ],
    topics: [
      {
        title: "Handover of the second dock",
        summary:
          "The landlord offers 28 December and no compensation. Faisal finds the date realistic: the concrete is done, and only the gates have to be fitted and tested. Everyone preferred opening with one dock to moving the whole date.",
        points: [
          "One dock takes six trucks a day; four are expected.",
          "The first container reaches Dammam on 9 December.",
          "The lease names a handover date but no penalty; the landlord is asked for a written promise.",
        ],
        outcome: "Open on 14 December with one dock.",
        speakers: ["Faisal Otaibi", "Omar Saleh", "Maha Alharbi"],
        startSec: 760,
      },
      {
        title: "Civil Defence permit and the upper floor",
        summary:
          "The upper floor stays closed until the inspection. The plan that was handed in is out of date and has to be replaced by the signed one.",
        points: [
          "The first free date for an inspection is 3 December.",
          "Nothing may be stored upstairs before the permit is out.",
        ],
        outcome: "Book the inspection today.",
        speakers: ["Hala Zamir", "Omar Saleh"],
        startSec: 1470,
      },
      {
        title: "Forklifts and equipment",
        summary:
          "Two forklifts were ordered for this site; three are needed once both docks run. The price has gone up by 12% since the last quote.",
        points: ["Madar: 48,000 riyals each, with a year of service.", "Dammam can lend one until March."],
        outcome: "",
        speakers: ["Saad Aldosari", "Omar Saleh", "Faisal Otaibi"],
        startSec: 2465,
      },
      {
        title: "The budget for next year",
        summary:
          "The money comes in two steps, so that the plan doesn’t hang on one site. Maha wants the second-quarter report to show the cost of each container, not the total alone.",
        points: [
          "First step: Riyadh and Jeddah, 4,200,000 riyals.",
          "Second step: Madinah and Abha, after the second-quarter report.",
          "8% of each step is kept for surprises.",
        ],
        outcome: "The first step is released.",
        speakers: ["Maha Alharbi", "Layla Omran", "Abdulrahman Alshahrani", "Saad Aldosari"],
        startSec: 3500,
      },
      {
        title: "The Jeddah site",
        summary:
          "The lease can be signed once the penalty for delay is in. The site is ten minutes further from the port than the earlier one, but a third larger, and trucks can park there.",
        points: [],
        outcome: "Sign before 15 December.",
        speakers: ["Faisal Otaibi", "Abdulrahman Alshahrani"],
        startSec: 4368,
      },
      {
        title: "Fleet: lease or buy",
        summary:
          "Eight leased vans cost less over three years than five bought ones, because service and insurance are included.",
        points: ["The lease can be ended after 18 months.", "Two vans stay at the Dammam yard until March."],
        outcome: "Lease eight vans.",
        speakers: ["Omar Saleh", "Daniel Reed"],
        startSec: 5050,
      },
      {
        title: "Night shift",
        summary:
          "One shift is enough until the volume doubles. The night shift in Dammam was approved for 90 days only and ends in January.",
        points: [],
        outcome: "",
        speakers: ["Noura Alqahtani", "Omar Saleh"],
        startSec: 5815,
      },
      {
        title: "Opening schedule and the branches",
        summary: "One schedule goes to every branch and is brought up to date each Sunday until the opening.",
        points: [],
        outcome: "",
        speakers: ["Layla Omran"],
        startSec: 6242,
      },
    ],
    tags: ["warehouses", "riyadh", "jeddah", "budget 2027", "civil defence"],
    risks: [
      "Who signs the permit if Faisal is away?",
      "The lease names a handover date but no penalty.",
      "Storage in Dammam gets expensive if the dock is more than a week late.",
      "Does the first step pay for linking the stock system between the sites?",
    ],
    followups: [
      {
        id: "f0",
        kind: "ask",
        text: "What does the landlord owe us if the dock is late again?",
      },
      {
        id: "f1",
        kind: "check",
        text: "Two forklifts were ordered for this site, not three.",
      },
      {
        id: "f2",
        kind: "better",
        text: "Put the seven free days in Dammam in writing before the ship leaves.",
      },
      {
        id: "f3",
        kind: "loose",
        text: "Nobody was named to follow up the traffic study once it is in.",
      },
      {
        id: "f4",
        kind: "link",
        text: "The night shift was approved for 90 days only.",
      },
    ],
  },
  ar: {
    title: "خطة المستودعات الإقليمية لعام 2027: المواقع والميزانية وجدول الافتتاح",
    topic: "ما يُفتتح أولًا وما ينتظر الربع الثاني",
    orgName: "أورين",
    decisions: [
      "افتتاح مستودع الرياض في 14 ديسمبر برصيف تحميل واحد، وتأجيل الطابق العلوي إلى ما بعد معاينة الدفاع المدني.",
      "إرسال أول أربع حاويات إلى الدمام وإبقاؤها هناك حتى تسليم الرصيف الثاني.",
      "العمل بوردية واحدة حتى نهاية يناير، ثم مراجعة حجم العمل أسبوعيًا.",
      "اعتماد ميزانية التوسع على مرحلتين: 4,200,000 ريال في النصف الأول، والبقية بعد تقرير الربع الثاني.",
      "استئجار ثماني شاحنات صغيرة بدلًا من شراء خمس.",
      "تأجيل قرار موقع المدينة المنورة إلى اجتماع مجلس الإدارة في يناير.",
    ],
    summary:
      "المبنى في الرياض جاهز ما عدا رصيف التحميل الثاني، الذي يَعِد المالك بتسليمه في نهاية ديسمبر. يفتتح الفريق المستودع في موعده برصيف واحد، وتبقى الحاويات الأولى في الدمام حيث التخزين مجاني لسبعة أيام. راجع الحضور بعد ذلك مواقع التوسع الثلاثة: جدة جاهزة للتوقيع بعد إضافة غرامة التأخير، والمدينة المنورة تحتاج إلى دراسة مرورية، وأبها مؤجلة إلى النصف الثاني من العام. الميزانية كافية للمرحلة الأولى، لكن أسعار الرافعات ارتفعت بنسبة 12% منذ العرض الأخير، ولا بد من عرض سعر ثانٍ قبل نهاية الأسبوع.",
    actionItems: [
      {
        index: 0,
        done: false,
        task: "إرسال موعد التسليم المعدّل إلى المالك",
        owner: "عمر صالح",
        due: "2026-11-29",
        priority: "High",
      },
      {
        index: 1,
        done: false,
        task: "حجز موعد معاينة الدفاع المدني",
        owner: "هالة زامر",
        due: "2026-11-25",
      },
      {
        index: 2,
        done: false,
        task: "طلب شروط التخزين في الدمام من شركة Gulf Carrier",
        owner: "Daniel Reed",
        due: null,
      },
      {
        index: 3,
        done: true,
        task: "مشاركة مخطط الطابق مع مشرفي الورديات",
        owner: "مها الحربي",
        due: "2026-11-23",
      },
      {
        index: 4,
        done: false,
        task: "طلب عرض سعر ثانٍ للرافعات الشوكية من «نجد» ومقارنته بعرض «مدار» من حيث الصيانة وقطع الغيار لا السعر وحده",
        owner: "سعد الدوسري",
        due: "2026-11-26",
        priority: "High",
      },
      {
        index: 5,
        done: false,
        task: "إضافة غرامة التأخير إلى عقد جدة وإرساله إلى المحامي",
        owner: "فيصل العتيبي",
        due: "2026-11-30",
      },
      {
        index: 6,
        done: false,
        task: "حجز الدراسة المرورية لموقع المدينة المنورة",
        owner: "عبدالرحمن بن عبدالعزيز الشهراني",
        due: "2026-12-06",
      },
      {
        index: 7,
        done: false,
        task: "إعداد خطة تدريب الوردية الأولى: السلامة، والرافعات، ونظام المخزون",
        owner: "نورة القحطاني",
        due: "2026-12-10",
      },
      {
        index: 8,
        done: false,
        task: "Send Gulf Carrier the container numbers",
        owner: "Daniel Reed",
        due: "2026-11-27",
      },
      {
        index: 9,
        done: false,
        task: "تحديث جدول الافتتاح ومشاركته مع الفروع",
        owner: "ليلى عمران",
        due: null,
      },
    ],
    attendees: [
      "فيصل العتيبي",
      "عمر صالح",
      "هالة زامر",
      "Daniel Reed",
      "مها الحربي",
      "ليلى عمران",
      "سعد الدوسري",
      "عبدالرحمن بن عبدالعزيز الشهراني",
      "نورة القحطاني",
    ],
    topics: [
      {
        title: "تسليم الرصيف الثاني",
        summary:
          "يعرض المالك 28 ديسمبر من دون تعويض. يرى فيصل أن الموعد واقعي لأن الأعمال الخرسانية انتهت، ويبقى تركيب البوابات واختبارها. اتفق الحضور على الافتتاح برصيف واحد بدل تأجيل الموعد كله.",
        points: [
          "يكفي رصيف واحد لست شاحنات في اليوم، والمتوقع أربع.",
          "تصل الحاوية الأولى إلى ميناء الدمام في 9 ديسمبر.",
          "ينص العقد على موعد التسليم ولا ينص على غرامة، ويُطلب من المالك التزام مكتوب.",
        ],
        outcome: "الافتتاح في 14 ديسمبر برصيف واحد.",
        speakers: ["فيصل العتيبي", "عمر صالح", "مها الحربي"],
        startSec: 760,
      },
      {
        title: "تصريح الدفاع المدني والطابق العلوي",
        summary: "يبقى الطابق العلوي مغلقًا حتى المعاينة. المخطط المقدَّم قديم ويجب استبداله بالنسخة الموقّعة.",
        points: [
          "أقرب موعد للمعاينة هو 3 ديسمبر.",
          "لا يجوز تخزين أي بضاعة في الطابق العلوي قبل صدور التصريح.",
        ],
        outcome: "حجز المعاينة اليوم.",
        speakers: ["هالة زامر", "عمر صالح"],
        startSec: 1470,
      },
      {
        title: "الرافعات الشوكية والمعدّات",
        summary:
          "طُلبت رافعتان لهذا الموقع، والحاجة الفعلية ثلاث عند تشغيل الرصيفين. ارتفع السعر بنسبة 12% منذ العرض الأخير.",
        points: [
          "عرض «مدار»: 48,000 ريال للرافعة، مع صيانة سنة واحدة.",
          "يمكن استعارة رافعة من مستودع الدمام حتى مارس.",
        ],
        outcome: "",
        speakers: ["سعد الدوسري", "عمر صالح", "فيصل العتيبي"],
        startSec: 2465,
      },
      {
        title: "ميزانية التوسع",
        summary:
          "تُصرف الميزانية على مرحلتين حتى لا يتوقف التوسع على نتائج موقع واحد. طلبت مها أن يتضمن تقرير الربع الثاني تكلفة كل حاوية لا التكلفة الإجمالية وحدها.",
        points: [
          "المرحلة الأولى: الرياض وجدة، 4,200,000 ريال.",
          "المرحلة الثانية: المدينة المنورة وأبها، بعد تقرير الربع الثاني.",
          "يُخصَّص 8% للطوارئ في كل مرحلة.",
        ],
        outcome: "اعتماد المرحلة الأولى.",
        speakers: ["مها الحربي", "ليلى عمران", "عبدالرحمن بن عبدالعزيز الشهراني", "سعد الدوسري"],
        startSec: 3500,
      },
      {
        title: "موقع جدة",
        summary:
          "العقد جاهز للتوقيع بعد إضافة غرامة التأخير. الموقع أبعد عن الميناء بعشر دقائق من الموقع السابق، لكنه أكبر بالثلث وفيه مواقف للشاحنات.",
        points: [],
        outcome: "التوقيع قبل 15 ديسمبر.",
        speakers: ["فيصل العتيبي", "عبدالرحمن بن عبدالعزيز الشهراني"],
        startSec: 4368,
      },
      {
        title: "Fleet: lease or buy",
        summary:
          "Eight leased vans cost less over three years than five bought ones, because service and insurance are included.",
        points: ["The lease can be ended after 18 months.", "Two vans stay at the Dammam yard until March."],
        outcome: "Lease eight vans.",
        speakers: ["عمر صالح", "Daniel Reed"],
        startSec: 5050,
      },
      {
        title: "وردية الليل",
        summary:
          "تكفي وردية واحدة إلى أن يتضاعف حجم العمل. اعتُمدت وردية الليل في الدمام لمدة 90 يومًا فقط وتنتهي في يناير.",
        points: [],
        outcome: "",
        speakers: ["نورة القحطاني", "عمر صالح"],
        startSec: 5815,
      },
      {
        title: "جدول الافتتاح والتواصل مع الفروع",
        summary: "تُرسل نسخة واحدة من الجدول إلى جميع الفروع، وتُحدَّث كل يوم أحد حتى الافتتاح.",
        points: [],
        outcome: "",
        speakers: ["ليلى عمران"],
        startSec: 6242,
      },
    ],
    tags: ["مستودعات", "الرياض", "جدة", "ميزانية 2027", "الدفاع المدني"],
    risks: [
      "من يوقّع التصريح إذا كان فيصل مسافرًا؟",
      "يحدّد العقد موعد التسليم ولا ينص على غرامة.",
      "قد ترتفع رسوم التخزين في الدمام إذا تأخر الرصيف أكثر من أسبوع.",
      "هل تشمل ميزانية المرحلة الأولى ربط نظام المخزون بين المواقع؟",
    ],
    followups: [
      {
        id: "f0",
        kind: "ask",
        text: "ما الذي يلتزم به المالك إذا تأخر الرصيف مرة أخرى؟",
      },
      {
        id: "f1",
        kind: "check",
        text: "طُلبت رافعتان لهذا الموقع، لا ثلاث.",
      },
      {
        id: "f2",
        kind: "better",
        text: "وثّقوا أيام التخزين المجانية السبعة في الدمام كتابيًا قبل إبحار السفينة.",
      },
      {
        id: "f3",
        kind: "loose",
        text: "لم يُحدَّد من يتابع الدراسة المرورية بعد تسليمها.",
      },
      {
        id: "f4",
        kind: "link",
        text: "اعتُمدت وردية الليل لمدة 90 يومًا فقط.",
      },
    ],
  },
};
