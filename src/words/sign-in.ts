import { fill, type Language } from "./language.ts";

/**
 * Why somebody is asked to sign in, and the ways to do it. Of the reasons, `none` means that the server can't be reached,
 * `device` that this computer gets no second guest, `account` that there are no guests, `user` that the person asked for it.
 */
export const SIGN_IN = {
  title: { en: "Sign in to Kavo", ar: "تسجيل الدخول إلى «كافو»" },
  none: {
    en: "Kavo could not reach its server. Sign in, or try again in a moment.",
    ar: "تعذّر الاتصال بخادم «كافو». يُرجى تسجيل الدخول أو المحاولة مرة أخرى بعد قليل.",
  },
  limited: {
    en: "Too many new sign-ups from this network. Please try again later, or sign in.",
    ar: "تم بلوغ الحد المسموح للحسابات الجديدة من هذه الشبكة. يُرجى المحاولة لاحقًا أو تسجيل الدخول.",
  },
  limitedFor: {
    en: "Too many new sign-ups from this network. Please try again in {wait}, or sign in.",
    ar: "تم بلوغ الحد المسموح للحسابات الجديدة من هذه الشبكة. يُرجى المحاولة بعد {wait} أو تسجيل الدخول.",
  },
  expired: {
    en: "Your sign-in on this computer has ended. Sign in again to continue.",
    ar: "انتهت جلسة تسجيل الدخول على هذا الحاسب. يُرجى تسجيل الدخول مرة أخرى للمتابعة.",
  },
  device: {
    en: "This computer has used Kavo before, so it needs an account now. Sign in to continue.",
    ar: "سبق استخدام «كافو» على هذا الحاسب، لذا يلزم حساب الآن. يُرجى تسجيل الدخول للمتابعة.",
  },
  account: {
    en: "Sign in with Apple or Google to start using Kavo.",
    ar: "يُرجى تسجيل الدخول باستخدام Apple أو Google لبدء استخدام «كافو».",
  },
  user: {
    en: "Sign in to keep your meetings in one account, on this computer and on your iPhone.",
    ar: "يُرجى تسجيل الدخول للاحتفاظ باجتماعاتك في حساب واحد على هذا الحاسب وعلى iPhone.",
  },
  unavailable: { en: "Sign-in is not available right now.", ar: "تسجيل الدخول غير متاح حاليًا." },
  noPassword: {
    en: "No password to remember. Kavo never sees your Apple or Google password.",
    ar: "لا حاجة إلى تذكّر كلمة مرور. لا يطّلع «كافو» مطلقًا على كلمة مرور حسابك في Apple أو Google.",
  },
  notNow: { en: "Not now", ar: "ليس الآن" },
  continueWith: { en: "Continue with {provider}", ar: "المتابعة باستخدام {provider}" },
};

type Provider = "Apple" | "Google";

export const continueWith = (provider: Provider, lang: Language): string =>
  fill(SIGN_IN.continueWith[lang], { provider });

export const pageOpened = (provider: Provider, lang: Language): string =>
  lang === "ar"
    ? `فُتحت صفحة ${provider} في المتصفح. ارجع إلى هنا بعد تأكيد تسجيل الدخول في الصفحة.`
    : `${provider === "Apple" ? "An" : "A"} ${provider} page opened in your browser. Come back here when it says you are signed in.`;

/** Asked when the person signs out while this computer records. */
export const SOUT = {
  title: { en: "End meeting before signing out?", ar: "إنهاء الاجتماع قبل تسجيل الخروج؟" },
  msg: {
    en: "The meeting will be ended first so its remaining audio can be transcribed and sent and its minutes prepared, then you’ll be signed out. If it can’t be ended now, you’ll stay signed in and nothing will be lost.",
    ar: "سيُنهى الاجتماع أولًا لتحويل بقية التسجيل إلى نص وإرسالها وإعداد المحضر، ثم سيتم تسجيل خروجك. إذا تعذّر إنهاؤه الآن، فسيظل تسجيل دخولك قائمًا ولن تفقد شيئًا.",
  },
  ok: { en: "End and sign out", ar: "إنهاء وتسجيل الخروج" },
  cancel: { en: "Cancel", ar: "إلغاء" },
  stopped: {
    en: "The meeting couldn’t be ended, so you’re still signed in. The meeting and its audio are kept on this device while the app keeps trying; you can sign out once it’s finished.",
    ar: "تعذّر إنهاء الاجتماع، لذلك لا يزال تسجيل دخولك قائمًا. يُحفظ الاجتماع وتسجيله على هذا الجهاز ويستمر التطبيق في المحاولة، ويمكنك تسجيل الخروج بعد اكتماله.",
  },
};
