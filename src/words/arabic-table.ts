/**
 * The Arabic of the texts that the server, and parts of the application without a language of their own, hand over in
 * English: notices, failures, status lines. The English is the key, to the character. Words that a screen chooses
 * itself stand beside their English in the table of that screen.
 *
 * One register throughout: buttons are verbal nouns, failures begin with "تعذّر", running states with "جارٍ".
 */
export const AR: Readonly<Record<string, string>> = {
  // Signing in, and what it brings along.
  "This short recording didn't use your free meeting. You can still record a meeting.":
    "لم يُحتسب هذا التسجيل القصير من اجتماعك المجاني. لا يزال بإمكانك تسجيل اجتماع.",
  "Signed in. Your meeting is now in your account.": "تم تسجيل الدخول، وأصبح اجتماعك في حسابك.",
  "Recording stopped. Nothing was kept. Sign in to record your next meeting.":
    "توقف التسجيل ولم يُحفظ شيء. سجّل الدخول لتسجيل اجتماعك التالي.",
  // What the server could not do, and what was done.
  "Unknown action.": "إجراء غير معروف.",
  "Saved.": "تم الحفظ.",
  "Meeting deleted.": "تم حذف الاجتماع.",
  "The meeting could not be deleted. Close its files in other programs, then try again.":
    "تعذّر حذف الاجتماع. يُرجى إغلاق ملفاته في البرامج الأخرى، ثم المحاولة مرة أخرى.",
  "The meeting could not be deleted. Try again when you are online.":
    "تعذّر حذف الاجتماع. يُرجى المحاولة مرة أخرى عند الاتصال بالإنترنت.",
  "This reminder no longer exists.": "لم يعد هذا التذكير موجودًا.",
  "Too short — not saved": "قصير جدًا — لم يُحفظ",
  // Deleting the account.
  "Type DELETE to confirm.": "اكتب DELETE للتأكيد.",
  "This computer was already signed out, so the account could not be deleted from here. Sign in and try again.":
    "سبق تسجيل الخروج على هذا الحاسب، لذلك تعذّر حذف الحساب من هنا. يُرجى تسجيل الدخول والمحاولة مرة أخرى.",
  "The server's answer did not arrive. Your account may or may not have been deleted. Try again.":
    "لم تصل استجابة الخادم. ربما حُذف حسابك وربما لم يُحذف. يُرجى المحاولة مرة أخرى.",
  "Too many attempts. Wait a few minutes, then try again.":
    "عدد المحاولات كبير جدًا. يُرجى الانتظار بضع دقائق ثم المحاولة مرة أخرى.",
  "Your account could not be deleted. Try again, or contact us from the privacy policy page.":
    "تعذّر حذف حسابك. يُرجى المحاولة مرة أخرى أو التواصل معنا من صفحة سياسة الخصوصية.",
  // Why a meeting has no minutes yet, or no follow-ups.
  "Not enough speech for minutes": "لا يتوفر كلام كافٍ لإعداد المحضر",
  "No speech was detected in this recording.": "لم يُرصد أي كلام في هذا التسجيل.",
  "Kavo was closed while this meeting was being recorded. The recording is saved on this computer.":
    "أُغلق «كافو» أثناء تسجيل هذا الاجتماع. التسجيل محفوظ على هذا الحاسب.",
  "Sign in to Kavo to create minutes.": "تسجيل الدخول إلى خادم «كافو» للحصول على المحضر.",
  "Minutes are still being written. They will appear here.": "لا يزال المحضر قيد الإعداد، وسيظهر هنا.",
  "This organisation keeps its meetings on this device, so minutes cannot be written on the server.":
    "تحتفظ هذه الجهة باجتماعاتها على هذا الجهاز، لذلك لا يمكن إعداد المحضر على الخادم.",
  "Sign in to get the minutes of this meeting. Your first meeting works without an account; this one needs one. The recording is kept on this computer.":
    "سجّل الدخول للحصول على محضر هذا الاجتماع. لا يتطلب اجتماعك الأول حسابًا، أما هذا الاجتماع فيتطلبه. التسجيل محفوظ على هذا الحاسب.",
  "Daily AI limit reached — the transcript is saved; minutes will be written when you press Regenerate tomorrow.":
    "تم بلوغ الحد اليومي لاستخدام الذكاء الاصطناعي — نص الاجتماع محفوظ؛ وسيُعَدّ المحضر عند الضغط على «إعادة الإنشاء» غدًا.",
  "Too many meetings were finished in the last hour — the transcript is saved; press Regenerate again in a little while.":
    "انتهى عدد كبير من الاجتماعات خلال الساعة الماضية — نص الاجتماع محفوظ؛ اضغط على «إعادة الإنشاء» مرة أخرى بعد قليل.",
  "Follow-ups are paused: the service could not be reached. Trying again shortly.":
    "توقفت اقتراحات المتابعة مؤقتًا: تعذّر الاتصال بالخدمة. ستتم إعادة المحاولة بعد قليل.",
  "The last follow-up pass failed. Trying again shortly.":
    "تعذّر إعداد آخر المتابعات. ستتم إعادة المحاولة بعد قليل.",
  // The speech package.
  "Speech package ready": "حزمة تحويل الكلام إلى نص جاهزة",
  "Checking the speech package…": "جارٍ التحقق من حزمة تحويل الكلام إلى نص…",
  "Speech package still downloading. The recording is kept and transcribed when it finishes.":
    "لا تزال حزمة تحويل الكلام إلى نص قيد التحميل. يُحفظ التسجيل ويُحوّل الكلام إلى نص عند اكتمال التحميل.",
  "The recording is kept and transcribed once the package is there.":
    "يُحفظ التسجيل ويُحوّل الكلام إلى نص عند توفر الحزمة.",
  "The speech engine is missing from this copy of Kavo. Reinstall the app to get it back.":
    "محرّك التعرّف على الكلام غير موجود في هذه النسخة من «كافو». أعد تثبيت التطبيق لاستعادته.",
  "The speech engine could not start on this computer. The recording is kept and transcribed as soon as it starts.":
    "تعذّر تشغيل محرّك التعرّف على الكلام على هذا الحاسب. يُحفظ التسجيل ويُحوّل الكلام إلى نص فور تشغيل المحرّك.",
  // What is said of a rewrite at the top of the screen.
  "Rewriting…": "جارٍ إعادة الصياغة…",
  "Already good": "النص مناسب بالفعل",
  "Replaced. ⌘Z to undo": "تم الاستبدال. للتراجع اضغط \u2066⌘Z\u2069",
  "Replaced. Your style file is too long: its end was not used":
    "تم الاستبدال. ملف أسلوبك طويل جدًا، لذا لم تُستخدم نهايته",
};
