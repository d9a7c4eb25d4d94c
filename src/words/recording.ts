/** The record button, and the package without which speech doesn't become text. */
export const RECORDING = {
  start: { en: "Start recording", ar: "بدء التسجيل" },
  stop: { en: "Stop recording", ar: "إيقاف التسجيل" },
  packageDownload: { en: "Speech package download", ar: "تحميل حزمة تحويل الكلام إلى نص" },
  packagePreparing: { en: "Preparing the speech package…", ar: "جارٍ تجهيز حزمة تحويل الكلام إلى نص…" },
};
