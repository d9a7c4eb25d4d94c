type Words = { question: string; helper: string };

/** What the server says at each step of the welcome, and to a silent meeting. */
export const STEP_WORDS: Record<string, Record<"en" | "ar", Words>> = {
  intro1: {
    en: {
      question: "Hear more in every meeting.",
      helper: "Kavo listens with you, and keeps what matters after everybody has left.",
    },
    ar: {
      question: "اسمع أكثر في كل اجتماع.",
      helper: "يستمع «كافو» معك، ويحفظ ما يهم بعد أن ينصرف الجميع.",
    },
  },
  intro2: {
    en: {
      question: "The right question, while it still helps.",
      helper: "Suggestions come from what was just said and from your earlier meetings.",
    },
    ar: {
      question: "السؤال المناسب قبل فوات الأوان.",
      helper: "تأتي الاقتراحات مما قيل للتو ومن اجتماعاتك السابقة.",
    },
  },
  intro3: {
    en: {
      question: "Your minutes write themselves.",
      helper: "Decisions, tasks and their owners are ready when you stand up.",
    },
    ar: { question: "محضرك يكتب نفسه.", helper: "القرارات والمهام ومسؤولوها جاهزة حين تنهض." },
  },
  interests: {
    en: {
      question: "What do you work on?",
      helper: "Choose one or a few, and your follow-ups will lean your way.",
    },
    ar: { question: "ما مجال عملك؟", helper: "اختر مجالًا واحدًا أو أكثر لتخصيص المتابعات وفقًا لعملك." },
  },
  meet: {
    en: { question: "Where do you usually meet?", helper: "Choose all that fit. You can change it later." },
    ar: { question: "أين تجتمع عادةً؟", helper: "اختر كل ما يناسبك. يمكنك تغييره لاحقًا." },
  },
  perm: {
    en: {
      question: "May Kavo listen?",
      helper: "It hears only while you record, and you always see when it does.",
    },
    ar: { question: "هل تسمح لـ«كافو» بالاستماع؟", helper: "يستمع أثناء التسجيل فقط، وترى دائمًا متى يستمع." },
  },
  organisation: {
    en: { question: "Whom do you meet for?", helper: "Your minutes are filed under the right organisation." },
    ar: { question: "لصالح أي جهة تجتمع؟", helper: "تُحفظ محاضرك ضمن الجهة الصحيحة." },
  },
  orgName: {
    en: { question: "What is it called?", helper: "The name that your colleagues know." },
    ar: { question: "ما اسمها؟", helper: "الاسم الذي يعرفه زملاؤك." },
  },
  guestLimit: {
    en: {
      question: "That was your free meeting.",
      helper: "Sign in, and the next ones are as long as you like.",
    },
    ar: { question: "كان هذا اجتماعك المجاني.", helper: "سجّل الدخول لتسجيل اجتماعات بلا حد للمدة." },
  },
  silenceCheck: {
    en: { question: "Is the meeting still going?", helper: "Nobody has spoken for a while." },
    ar: { question: "هل ما زال الاجتماع مستمرًا؟", helper: "لم يتحدث أحد منذ فترة." },
  },
};
