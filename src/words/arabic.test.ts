import assert from "node:assert/strict";
import { readdirSync } from "node:fs";
import { test } from "node:test";
import { tr } from "./arabic.ts";
import { AR } from "./arabic-table.ts";
import { dm } from "./decision-memory.ts";
import { copy } from "./desktop.ts";

/** All texts that stand side by side in a table: its own, and what it holds further down. */
function* phrasesOf(value: unknown): Generator<{ en: string; ar: string }> {
  if (typeof value !== "object" || value === null) return;
  const { en, ar } = value as { en?: unknown; ar?: unknown };
  if (typeof en === "string" && typeof ar === "string") yield { en, ar };
  else for (const inner of Object.values(value)) yield* phrasesOf(inner);
}

test("every text has its Arabic, with its places and numbers", async () => {
  const phrases = Object.entries(AR).map(([en, ar]) => ({ en, ar }));
  const tables = readdirSync(import.meta.dirname).filter((name) => !name.endsWith(".test.ts"));
  for (const file of tables) phrases.push(...phrasesOf(await import(`./${file}`)));
  const [en, ar] = [copy("en").cd, copy("ar").cd];
  for (const key of Object.keys(en) as (keyof typeof en)[]) phrases.push({ en: en[key], ar: ar[key] });
  assert.ok(phrases.length > 600);

  // "1 minute" may be «دقيقة واحدة».
  const fixed = (text: string) =>
    (text.match(/\{\w+\}|[0-9.]*[0-9]/g) ?? []).filter((part) => part !== "1").sort();
  for (const { en, ar } of phrases) {
    if (/[a-z]/i.test(en.replace(/\{\w+\}|YYYY-MM-DD/g, ""))) assert.match(ar, /[\u0621-\u064a]/, en);
    assert.deepEqual(fixed(ar), fixed(en), en);
    assert.doesNotMatch(ar, /[\u0660-\u0669,;?"“”]|Kavo/, `${en}: Western digits, Arabic punctuation`);
    if (en.trim() === en) assert.equal(ar.trim(), ar, en);
  }
});

test("sentences that carry a number, a name or a reason become Arabic whole", () => {
  const failed = (reason: string) => `Summary failed${reason}. The transcript is saved; use Regenerate.`;
  const engine = (why: string) =>
    `The speech engine could not start on this computer: ${why}. The recording is kept and transcribed as soon as it starts.`;
  const cases: [english: string, arabic: string][] = [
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

test("a line that tells of several failures becomes Arabic whole", () => {
  const line = [
    "Summary failed: out of memory. The transcript is saved; use Regenerate.",
    "2 parts of the recording could not be transcribed. Regenerate tries again.",
    "Could not save to your meetings folder: ENOSPC: no space left on device, mkdir '/Volumes/Work'",
  ].join(" ");
  const arabic = tr(line, "ar");
  assert.match(arabic, /^تعذّر إعداد المحضر.+ تعذّر تحويل جزأين.+ تعذّر حفظ الاجتماع/);
  assert.doesNotMatch(arabic, /[A-Za-z]/);
});

test("a text that isn't the application's own comes back as it was written", () => {
  for (const text of ["", "Saved. ", "Saved", "constructor", "__proto__", "اجتماع الميزانية"])
    assert.equal(tr(text, "ar"), text);
  assert.equal(tr("Saved.", "en"), "Saved.");
  assert.equal(tr("Saved.", undefined), "Saved.");
});

test("a value that looks like a place is not filled in turn", () => {
  assert.equal(
    dm("priorLinked", "ar", { date: "3 نوفمبر", title: "{date}" }),
    "قرار سابق · 3 نوفمبر، {date}",
  );
  assert.equal(dm("priorLinked", "en"), "Earlier decision · {date}, {title}");
});
