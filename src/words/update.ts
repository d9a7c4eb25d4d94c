/** All that the update card says, but for the version and the lines of what is new. */
export const COPY = {
  availableTitle: { en: "Update available", ar: "يتوفر تحديث" },
  availableBody: {
    en: "Version {version} is available, and meetings on this computer will not be affected.",
    ar: "يتوفر الإصدار {version}، ولن تتأثر الاجتماعات المحفوظة على هذا الحاسب.",
  },
  updateButton: { en: "Update", ar: "تحديث" },
  laterButton: { en: "Later", ar: "لاحقًا" },
  downloadingTitle: { en: "Downloading update", ar: "جارٍ تنزيل التحديث" },
  downloadingBody: { en: "Keep Kavo open.", ar: "يُرجى إبقاء «كافو» مفتوحًا." },
  checkingTitle: { en: "Installing update", ar: "جارٍ تثبيت التحديث" },
  checkingBody: {
    en: "Kavo will restart by itself in a moment.",
    ar: "ستتم إعادة تشغيل «كافو» تلقائيًا بعد قليل.",
  },
  busyTitle: { en: "Meeting in progress", ar: "اجتماع جارٍ" },
  busyBody: {
    en: "Finish or end the current meeting before updating. Nothing will be lost.",
    ar: "يُرجى إكمال الاجتماع الحالي أو إنهاؤه قبل التحديث. لن يُفقد شيء.",
  },
  failedTitle: { en: "Update could not finish", ar: "تعذّر إكمال التحديث" },
  failedBody: {
    en: "Nothing on this computer was changed, and your meetings are safe. Try again later.",
    ar: "لم يتغير شيء على هذا الحاسب، واجتماعاتك آمنة. يُرجى المحاولة لاحقًا.",
  },
  retryButton: { en: "Try again", ar: "إعادة المحاولة" },
  websiteButton: { en: "Manual download", ar: "تنزيل يدوي" },
  requiredTitle: { en: "Please update", ar: "يُرجى التحديث" },
  requiredBody: {
    en: "This version of Kavo can no longer connect. Update to continue; meetings and files on this computer are safe.",
    ar: "لم يعد هذا الإصدار من «كافو» قادرًا على الاتصال. يلزم التحديث للمتابعة، وستبقى الاجتماعات والملفات على هذا الحاسب آمنة.",
  },
  notesLabel: { en: "What's new", ar: "ما الجديد" },
  ariaLabel: { en: "Kavo update", ar: "تحديث «كافو»" },
} as const;
