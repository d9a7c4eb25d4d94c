import type { Language } from "../../words/language.ts";
import type { DrawnCard, FeedItem, FollowView, LiveScreenView, NeedsAction } from "../state/index.ts";
import { INTERESTS } from "../state/onboarding.ts";
import { everyCard } from "./card-samples.ts";
import { home, recording } from "./home-samples.ts";
import { account, at, NOW, type Sample, type Samples, sample, words } from "./sample.ts";

const stream = (lang: Language): FeedItem[] => {
  const say = words(lang);
  return [
    {
      id: "f5",
      kind: "ask",
      text: say(
        "What does the landlord owe us if the second dock is not ready?",
        "ما الذي يلتزم به المالك إذا لم يجهز الرصيف الثاني؟",
      ),
      why: say(
        "The lease sets a handover date but names no penalty.",
        "يحدّد العقد موعد التسليم ولا ينص على غرامة.",
      ),
      at: "31:42",
      tag: "for_you",
      lens: "finance",
      firstAt: at("11-25", "14:01"),
      collapsed: false,
    },
    {
      id: "f4",
      kind: "check",
      text: say(
        "Two forklifts were ordered for this site, not three.",
        "طُلبت رافعتان شوكيتان لهذا الموقع، لا ثلاث.",
      ),
      ref: { title: say("Fleet budget 2027", "ميزانية الأسطول 2027"), date: "2026-11-03" },
      at: "28:15",
      tag: "everyone",
      firstAt: at("11-25", "13:58"),
      collapsed: false,
    },
    {
      id: "f3",
      kind: "better",
      text: say(
        "Ask the carrier to hold the first four containers in Dammam.",
        "اطلبوا من شركة الشحن إبقاء أول أربع حاويات في الدمام.",
      ),
      note: say("Storage there is free for seven days.", "التخزين هناك مجاني لسبعة أيام."),
      at: "24:50",
      tag: "idea",
      lens: "product",
      feedback: { verdict: "up" },
      firstAt: at("11-25", "13:54"),
      collapsed: false,
    },
    {
      id: "f2",
      kind: "ask",
      text: say("Does the December rent start before the handover?", "هل يبدأ إيجار ديسمبر قبل التسليم؟"),
      at: "18:22",
      asked: true,
      firstAt: at("11-25", "13:48"),
      collapsed: true,
    },
    {
      id: "f1",
      kind: "link",
      text: say("The night shift was approved for 90 days only.", "اعتُمدت وردية الليل لمدة 90 يومًا فقط."),
      at: "12:20",
      feedback: { verdict: "down", reason: "too_obvious" },
      firstAt: at("11-25", "13:42"),
      collapsed: true,
    },
  ];
};

const needsAction = (lang: Language): NeedsAction[] => {
  const say = words(lang);
  return [
    {
      id: "n1",
      kind: "decision",
      state: "open",
      text: say(
        "Open the Riyadh warehouse on 14 December with one loading dock.",
        "افتتاح مستودع الرياض في 14 ديسمبر برصيف تحميل واحد.",
      ),
      at: "30:54",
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
    {
      id: "n2",
      kind: "task",
      state: "open",
      text: say("Send the landlord the revised handover date", "إرسال موعد التسليم المعدّل إلى المالك"),
      at: "29:10",
      owner: say("Omar Saleh", "عمر صالح"),
      due: "2026-11-29",
    },
    {
      id: "n3",
      kind: "link",
      state: "open",
      choices: [{ id: "m8", title: say("Warehouse plan", "خطة المستودع"), date: "2026-11-03" }],
    },
    {
      id: "n4",
      kind: "recap",
      state: "open",
      draft: say("Hello, here is what we agreed today.", "مرحبًا، هذا ما اتفقنا عليه اليوم."),
      draftLang: lang,
      draftSubject: say("Opening date", "موعد الافتتاح"),
    },
  ];
};

/** Cards name meetings by the server's own ids only. */
const EARLIER = "0b7e4a52-5c1d-4f0e-9a63-2d8c7f1e6b90";

export const cards = (lang: Language): DrawnCard[] => {
  const say = words(lang);
  const pair = (en: string, ar: string) => ({ en, ar });
  const base = { v: 1, at: "30:54", state: "live", collapsed: false } as const;
  return [
    {
      ...base,
      answers: [],
      id: "x1",
      type: "decision",
      tag: pair("Decision heard", "قرار مرصود"),
      style: { tone: "accent", icon: "decision", emphasis: "strong" },
      blocks: [
        { t: "title", text: say("Open on 14 December with one dock.", "الافتتاح في 14 ديسمبر برصيف واحد.") },
        {
          t: "source",
          meetingId: EARLIER,
          title: say("Warehouse plan", "خطة المستودع"),
          date: "2026-11-03",
        },
      ],
      actions: [
        { id: "confirm", role: "primary", do: "answer", label: pair("Confirm", "تأكيد") },
        { id: "reject", role: "secondary", do: "answer", label: pair("Not decided", "لم يُقرَّر") },
      ],
      swipe: {
        positive: { action: "confirm", done: pair("Confirmed", "تم التأكيد") },
        negative: { action: "reject", done: pair("Removed", "أُزيل") },
      },
    },
    {
      ...base,
      answers: [],
      id: "x2",
      type: "question",
      tag: pair("Question", "سؤال"),
      style: { tone: "info", icon: "question", emphasis: "normal" },
      blocks: [
        {
          t: "title",
          text: say("Who signs the permit if Faisal is away?", "من يوقّع التصريح إذا كان فيصل مسافرًا؟"),
        },
        { t: "text", text: say("The inspection is on Sunday.", "المعاينة يوم الأحد."), muted: true },
      ],
      actions: [
        {
          id: "useful",
          role: "secondary",
          do: "answer",
          toggle: true,
          icon: "thumb_up",
          label: pair("Useful", "مفيد"),
        },
        {
          id: "not_useful",
          role: "secondary",
          do: "answer",
          icon: "thumb_down",
          label: pair("Not useful", "غير مفيد"),
          options: [{ id: "too_obvious", label: pair("Too obvious", "بديهي جدًا") }],
        },
        {
          id: "asked",
          role: "primary",
          do: "answer",
          toggle: true,
          label: pair("Mark asked", "تحديد كمطروح"),
        },
      ],
    },
  ];
};

/** A card that is answered by a choice, with more buttons than fit. */
const question = (lang: Language): DrawnCard => {
  const say = words(lang);
  const pair = (en: string, ar: string) => ({ en, ar });
  return {
    v: 1,
    at: "27:15",
    state: "live",
    collapsed: false,
    answers: [],
    id: "x3",
    type: "link_question",
    tag: pair("Looks connected", "يبدو مرتبطًا"),
    style: { tone: "neutral", icon: "link", emphasis: "normal" },
    blocks: [
      { t: "text", text: say("Which meeting does this continue?", "أي اجتماع يُستكمل هنا؟"), muted: false },
      {
        t: "choices",
        id: "choice",
        options: [
          { id: "warehouse", label: say("Warehouse plan", "خطة المستودع") },
          { id: "none", label: pair("None of these", "لا شيء منها") },
        ],
      },
    ],
    actions: [
      {
        id: "useful",
        role: "secondary",
        do: "answer",
        toggle: true,
        icon: "thumb_up",
        label: pair("Useful", "مفيد"),
      },
      { id: "later", role: "secondary", do: "snooze", seconds: 600, label: pair("Later", "لاحقًا") },
      { id: "planned", role: "secondary", do: "answer", label: pair("It was planned", "كان مخططًا له") },
      { id: "open", role: "secondary", do: "open_meeting", meetingId: EARLIER, label: pair("Open", "فتح") },
    ],
  };
};

const talk = (lang: Language): LiveScreenView => {
  const say = words(lang);
  return {
    ...recording(lang),
    topic: say("Handover of the second dock", "تسليم الرصيف الثاني"),
    topics: [
      { topic: say("Night shift", "وردية الليل"), at: "04:30" },
      { topic: say("Civil Defence permit", "تصريح الدفاع المدني"), at: "12:05" },
      { topic: say("December rent", "إيجار ديسمبر"), at: "21:40" },
    ],
    stream: stream(lang),
    feed: stream(lang).slice(0, 3),
    needsAction: needsAction(lang),
  };
};

const view = (lang: Language, change: Partial<LiveScreenView> = {}, ui: Partial<Sample["ui"]> = {}): Sample =>
  sample(lang, { view: "live", home: home(lang), live: { ...talk(lang), ...change } }, ui);

const followed = (lang: Language, change: Partial<FollowView["follower"]> = {}): Sample => {
  const follower = { platform: "ios", ended: false, at: NOW - 20_000, ticking: true, ...change } as const;
  return sample(lang, { view: "live", home: home(lang), live: { ...talk(lang), follower } });
};

export const liveSamples: Samples = {
  "live: follow-ups and answers wanted": (lang) => view(lang, {}, { newAbove: 2 }),
  "live: why not useful": (lang) => view(lang, {}, { reasonsFor: "f5", flagged: { f4: "wrong_facts" } }),
  "live: just started": (lang) =>
    view(lang, {
      elapsed: 12,
      topic: null,
      topics: [],
      stream: [],
      feed: [],
      needsAction: [],
      preparing: true,
    }),
  "live: an older server": (lang) => view(lang, { stream: null }),
  "live: server cards": (lang) => view(lang, { cards: cards(lang) }),
  "live: server cards, why not useful": (lang) =>
    view(lang, { cards: cards(lang) }, { cardMenu: "x2|not_useful" }),
  "live: server cards, more to do": (lang) =>
    view(lang, { cards: [...cards(lang), question(lang)] }, { cardMenu: "x3|more" }),
  "live: every kind of card": (lang) => view(lang, { cards: everyCard(lang) }, { cardMenu: "y1|not_useful" }),
  "live: paused for a call": (lang) =>
    view(lang, {
      paused: { reason: "call", since: NOW - 60_000, keep: false },
      lastGap: { seconds: 200, reason: "manual" },
    }),
  "live: microphone lost": (lang) => view(lang, { stopped: { at: 1700, time: "28:20" } }),
  "live: ending": (lang) => view(lang, { ending: { ms: 5000, elapsedMs: 2000, secondsLeft: 3 } }),
  "live: silence": (lang) => {
    const say = words(lang);
    return view(lang, {
      silence: {
        phase: "asking",
        lang,
        title: say("Is the meeting still going?", "هل ما زال الاجتماع مستمرًا؟"),
        line: say("We haven't heard anyone for 5 minutes.", "لم نسمع أحدًا منذ 5 دقائق."),
        keep: say("Still going", "استمرار الاجتماع"),
        end: say("It's over, write the minutes", "إنهاء وإعداد المحضر"),
        secondsLeft: 43,
        fraction: 0.71,
        countdownMs: 60_000,
        elapsedMs: 17_000,
        announce: say("Ending in 43 seconds", "ينتهي خلال 43 ثانية"),
        announceStart: say("Is the meeting still going?", "هل ما زال الاجتماع مستمرًا؟"),
      },
    });
  },
  "live: welcome back": (lang) =>
    view(lang, { silence: { phase: "welcome", lang, eyebrow: words(lang)("Welcome back", "مرحبًا بعودتك") } }),
  "live: follow-ups are off": (lang) =>
    view(lang, { off: true, offReason: "local", stream: [], feed: [], needsAction: [], storage: "low" }),
  "live: to be filed": (lang) =>
    view(lang, { off: true, offReason: "unsorted", stream: [], feed: [], needsAction: [] }),
  "live: every interest, and much to say": (lang) => {
    const { state, ui } = view(lang, {
      lastGap: { seconds: 400, reason: "call" },
      storage: "low",
      waits: true,
    });
    const user = { ...account(lang).user, interests: [...INTERESTS] };
    const engine = { state: "downloading", pct: 42, text: "", problem: false } as const;
    return { state: { ...state, me: { ...account(lang), user }, engine }, ui };
  },
  "live: a guest's last minute": (lang) => view(lang, { guest: true, elapsed: 245, storage: "full" }),
  "live: minutes being written": (lang) =>
    view(lang, { status: "summarizing", off: true, offReason: "ended" }),
  "live: followed": (lang) => followed(lang),
  "live: followed, paused": (lang) => followed(lang, { paused: true, ticking: false }),
  "live: followed, ended": (lang) => followed(lang, { ended: true, ticking: false }),
};
