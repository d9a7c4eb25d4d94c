/**
 * What people say when a decision moves, a task is taken or a matter settles. The entries are patterns over folded
 * text (ه for ة, ي for ى, bare alef), and each matches only as a whole phrase.
 */

/** From the first idea to a decision taken back. */
export const DECISION = {
  exploring: [
    "what if|maybe we|one option|options are|we could|should we|i wonder|thinking about",
    "ممكن|يمكن|وش رايكم|ايش رايكم|خيارات|الخيارات|نفكر|لو نسوي|لو ن\\p{L}+|احتمال",
  ],
  proposing: [
    "i propose|i suggest|my suggestion|my proposal|how about|let'?s (?:do|try|go)|i'?d go with|i recommend",
    "اقترح|اقتراحي|رايي|راي ان|خلونا ن\\p{L}+|انا اشوف|الافضل ن\\p{L}+|نقترح",
  ],
  evaluating: [
    "pros|cons|trade-?off|compare|comparison|the risk is|the problem with|downside|upside|cost of|it would cost",
    "impact on",
    "الايجابيات|السلبيات|نقارن|المقارنه|المشكله في|العيب|الميزه|التكلفه|تكلف|الاثر|المخاطره",
  ],
  negotiating: [
    "only if|on condition|if you can|can you do|meet (?:you )?halfway|counter|discount|we can accept",
    "we can live with|in return",
    "بشرط|شرط|اذا قدرتوا|نتفاهم|ننزل|خصم|نص نص|مقابل|نقبل اذا|نرضي",
  ],
  approaching: [
    "so we'?re agreed|are we agreed|shall we|so it'?s|ready to sign|we sign|sign (?:it )?(?:on|tomorrow|today|this)",
    "send it (?:today|tonight|now)|let'?s lock|lock it|go ahead and|final(?:ise|ize)? (?:it|this)|any objections",
    "everyone ok with|we'?re good to go",
    "انتهينا علي|نعتمد[?؟]|نعتمدها|نعتمده|يعني نمشي|نوقع|بنوقع|راح نوقع|خلاص نرسل|نرسلها|نثبت|نقفل|تمام كذا",
    "متفقين[?؟]|موافقين[?؟]|اي اعتراض|نمشي عليها",
  ],
  committed: [
    "we agreed|agreed|it'?s agreed|let'?s go with|we('?ll| will) go with|we go with|decided|approved|signed off",
    "it'?s settled|done deal|go ahead|that'?s the plan|we'?re going with|confirmed",
    "قررنا|اتفقنا|تم الاتفاق|اعتمدنا|معتمد|وافقنا|ثبتنا|توكلنا علي الله|خلاص اتفقنا|خلاص نمشي|تمام نمشي",
    "موافق|موافقه",
  ],
  reopened: [
    "let'?s revisit|back to the|go back to|reopen|actually,? (?:about|on)|hold on|wait,? (?:about|before)",
    "i'?m not comfortable|second thought",
    "نرجع ل\\p{L}*|خلونا نرجع|لحظه|بس قبل|اعيد النظر|نعيد النظر|نفتحها",
  ],
  reversed: [
    "cancel|scrap|let'?s not|we won'?t|forget (?:it|that|about)|hold off|drop (?:it|the)|call it off",
    "not going ahead|reverse",
    "نلغي|الغينا|ننسي|لا خلاص|نوقف|وقفنا|ناجل|اجلناه|نتراجع|تراجعنا|ما راح نمشي",
  ],
} as const;

export const PRAISE = [
  "great|perfect|wonderful|fantastic|brilliant|lovely|amazing|just what we needed|love that",
  "ممتاز|رايع|حلو|جميل|يا سلام|ما شاء الله|عظيم|تمام والله|احسن شي",
];
export const BADNEWS = [
  "another|again|delay(?:ed)?|late|slipp?(?:ed|ing)?|broke|broken|third|fourth|over budget|missed",
  "تاخير|مره ثانيه|مره ثالثه|ثالث|رابع|تاخرنا|خربان|خرب|فوق الميزانيه|طار|ضاع|راحت علينا",
];

/** An earlier decision is changed knowingly. */
export const CHANGE = [
  "instead of|rather than|we'?re changing|we changed|change of plan|new plan|i know we said|we said .{0,40} but",
  "we decided to move|switch(?:ing)? to|moving (?:it )?to|revis(?:e|ing|ed) (?:the|our)|update(?:d)? the decision",
  "no longer",
  // «بدل السكن» is an allowance.
  "بدل(?! (?:ال)?(?:سكن|نقل|مواصلات|ايجار|جوال|هاتف|اتصالات?|طعام|وجبات|انتداب|تذاكر|سفر|تعليم|خطر|فاقد|تالف))",
  "بدال|غيرنا|بنغير|نغير|عدلنا|نعدل|صار الحين|قررنا ننقل|ادري قلنا|اعرف اننا قلنا|صحيح قلنا",
  "كنا قلنا .{0,30} بس|الحين صار|بعد التعديل|القرار الجديد|خطه جديده",
];

/** Money, contracts, the law, customers, dates that others rely on. */
export const CONSEQ = [
  "contract|sign(?:ing|ed)?|signature|pay(?:ment)?|transfer|invoice|deposit|guarantee|penalt(?:y|ies)|fine|legal",
  "lawyer|regulator|licen[cs]e|permit|compliance|audit|customer|client|launch|go-?live|deadline|handover|refund",
  "non-?refundable|budget|riyals?|sar|million|thousand|board|ministry",
  "عقد|العقد|توقيع|نوقع|دفعه|الدفعه|تحويل|ضمان|غرامه|غرامات|قانوني|المحامي|الهييه|رخصه|الرخصه|ترخيص|تصريح",
  "امتثال|تدقيق|العميل|العملاء|اطلاق|الاطلاق|تسليم|موعد نهايي|استرداد|الميزانيه|ريال|مليون|الف|مجلس|الوزاره",
];

/** Somebody takes the task; "I can't" and "let me share my screen" take none. */
export const OWNER = [
  "(?:i'?ll|i will)(?! never| not| have to| be (?:late|away|off|back|gone|quick)| share (?:my|the) screen| show you)",
  "i can(?!'?t| not| see(?! to)| hear| imagine| understand)|i'?m on it|leave it with me|on me|i take|i own",
  "let me(?!(?: just)? (?:know|see(?! to)|show|share|think|finish|say|tell you|guess|open|check the (?:next|time)))",
  "انا اتكفل|اتكفل|ابشر|ابشري|انا ارسل|انا اجهز|انا اتابع|برسل|بجهز|بتابع|بخلص|بكلم|ان شاء الله اسويها",
];

/** The task is left to nobody. */
export const OWNERLESS = [
  "someone|somebody|whoever|we need to|we should|has to be|needs to be|nobody|no one",
  "لازم احد|احد يتابع|احد\\p{L}* يسوي|محد|ما احد|لازم ن\\p{L}+|المفروض ن\\p{L}+|يبيله احد",
];

export const RESOLVED = [
  "already (?:done|sent|signed|paid|booked|approved|covered)|it'?s done|it'?s covered|i (?:already )?checked",
  "that'?s sorted|sorted|handled|answer is|we have it|it came (?:in|back)",
  "خلصت|خلصناه|انتهي|تم|سويته|سويناه|ارسلته|ارسلناه|طلعت|طلع|موجود|جاهز|استلمنا|وصل|محلوله|انحلت",
];
