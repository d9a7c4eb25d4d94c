import assert from "node:assert/strict";
import { test } from "node:test";
import { tr } from "./arabic.ts";
import { AR } from "./arabic-table.ts";
import { DM, dm } from "./decision-memory.ts";
import { copy } from "./desktop.ts";
import { PAUSE_COPY, RECORDING_TEXT, SILENCE_COPY } from "./safeguards.ts";

const found = (text: string, what: RegExp) => (text.match(what) ?? []).sort();

test("every text has its Arabic, with its places, numbers and the application's name", () => {
  for (const [en, ar] of Object.entries(AR)) {
    if (en !== "YYYY-MM-DD") assert.match(ar, /[\u0621-\u064a]/, en);
    assert.deepEqual(found(ar, /\{\w+\}|[0-9.]*[0-9]/g), found(en, /\{\w+\}|[0-9.]*[0-9]/g), en);
    assert.equal(ar.includes("«كافو»"), en.includes("Kavo"), en);
    assert.doesNotMatch(ar, /[\u0660-\u0669,;?"“”]/, `${en}: Western digits, Arabic punctuation`);
    assert.equal(ar.trim(), ar, en);
  }
});

test("the places of a text are the same in both languages", () => {
  const [en, ar] = [copy("en").cd, copy("ar").cd];
  const countdown = Object.entries(en).map(([key, text]) => ({ en: text, ar: ar[key as keyof typeof ar] }));
  const tables = [DM, PAUSE_COPY, SILENCE_COPY, RECORDING_TEXT].flatMap((table) => Object.values(table));
  for (const text of [...countdown, ...tables])
    assert.deepEqual(found(text.ar, /\{\w+\}/g), found(text.en, /\{\w+\}/g), text.en);
});

test("sentences that carry a number, a name or a reason become Arabic whole", () => {
  const failed = (reason: string) => `Summary failed${reason}. The transcript is saved; use Regenerate.`;
  const engine = (why: string) =>
    `The speech engine could not start on this computer: ${why}. The recording is kept and transcribed as soon as it starts.`;
  const cases: [english: string, arabic: string][] = [
    ["Continue with Apple", "المتابعة باستخدام Apple"],
    ["Continue with Email", "Continue with Email"],
    [
      "Signed in. Your 3 meetings are now in your account.",
      "تم تسجيل الدخول، وأصبحت اجتماعاتك (3) في حسابك.",
    ],
    [failed(""), "تعذّر إعداد المحضر. نص الاجتماع محفوظ؛ استخدم «إعادة الإنشاء»."],
    [
      failed(": the meeting is too large"),
      "تعذّر إعداد المحضر: حجم الاجتماع كبير جدًا. نص الاجتماع محفوظ؛ استخدم «إعادة الإنشاء».",
    ],
    [
      failed(": constructor"),
      "تعذّر إعداد المحضر: تعذّر إتمام العملية. نص الاجتماع محفوظ؛ استخدم «إعادة الإنشاء».",
    ],
    [
      "One part of the recording could not be transcribed. Regenerate tries again.",
      "تعذّر تحويل جزء من التسجيل إلى نص. استخدم «إعادة الإنشاء» للمحاولة مرة أخرى.",
    ],
    [
      "Speech package download paused at 40%. Trying again in 2 min.",
      "توقف تحميل حزمة تحويل الكلام إلى نص عند 40%. ستتم إعادة المحاولة بعد 2 د.",
    ],
    [
      engine("it crashed while starting"),
      "تعذّر تشغيل محرّك التعرّف على الكلام على هذا الحاسب (تعطّل أثناء بدء التشغيل). التسجيل محفوظ، وسيُحوّل إلى نص عند تشغيل المحرّك.",
    ],
    [
      engine("it stopped while starting (code 5)"),
      "تعذّر تشغيل محرّك التعرّف على الكلام على هذا الحاسب (توقف أثناء التشغيل (رمز 5)). التسجيل محفوظ، وسيُحوّل إلى نص عند تشغيل المحرّك.",
    ],
  ];
  for (const [english, arabic] of cases) assert.equal(tr(english, "ar"), arabic);
});

test("a counted noun agrees with its number", () => {
  const counted = (n: number) =>
    /تحويل (.+) من/.exec(
      tr(`${n} parts of the recording could not be transcribed. Regenerate tries again.`, "ar"),
    )?.[1];
  assert.deepEqual([2, 3, 10, 11, 99, 100, 103, 111].map(counted), [
    "جزأين",
    "3 أجزاء",
    "10 أجزاء",
    "11 جزءًا",
    "99 جزءًا",
    "100 جزء",
    "103 أجزاء",
    "111 جزءًا",
  ]);
});

test("all that went wrong with a meeting becomes Arabic, not only a line that stands alone", () => {
  const line = [
    "Summary failed: out of memory. The transcript is saved; use Regenerate.",
    "2 parts of the recording could not be transcribed. Regenerate tries again.",
    "Could not save to your meetings folder: ENOSPC: no space left on device, mkdir '/Volumes/Work'",
  ].join(" ");
  const arabic = tr(line, "ar");
  assert.match(arabic, /^تعذّر إعداد المحضر.+ تعذّر تحويل جزأين.+ تعذّر حفظ الاجتماع/);
  assert.doesNotMatch(arabic, /[A-Za-z]/);
});

test("what is not a text of the application comes back as it was written", () => {
  for (const text of ["", "Cancel ", "Saving...", "constructor", "__proto__", "اجتماع الميزانية"])
    assert.equal(tr(text, "ar"), text);
  assert.equal(tr("Cancel", "en"), "Cancel");
  assert.equal(tr("Cancel", undefined), "Cancel");
});

test("a value that looks like a place is not filled in turn", () => {
  assert.equal(
    dm("priorLinked", "ar", { date: "3 نوفمبر", title: "{date}" }),
    "قرار سابق · 3 نوفمبر، {date}",
  );
  assert.equal(dm("priorLinked", "en"), "Earlier decision · {date}, {title}");
});
