import assert from "node:assert/strict";
import { test } from "node:test";
import {
  attrs,
  avatar,
  clock,
  fx,
  initials,
  opts,
  parsePayload,
  pbtn,
  say,
  splitSigns,
  t,
} from "./toolkit.ts";

test("what a person wrote never becomes markup", () => {
  const name = `"><img src=x onerror='a'>\u202E`;
  const drawn = [
    t(name, "cut"),
    pbtn(name, "nav", { name }),
    avatar(`"<`),
    fx("wave", name, { of: name }),
  ].join("");
  assert.doesNotMatch(drawn, /<img|\u202E|'a'/);
});

test("a payload is read as it was written, and anything but a record as an empty one", () => {
  const payload = { title: `A "b" & <c>`, list: [1] };
  const written = /data-p="([^"]*)"/.exec(attrs("nav", payload))![1]!;
  const read = written
    .replaceAll("&quot;", '"')
    .replaceAll("&lt;", "<")
    .replaceAll("&gt;", ">")
    .replaceAll("&amp;", "&");
  assert.deepEqual(parsePayload(read), payload);
  assert.equal(attrs("record:start"), ' data-a="record:start"');
  assert.deepEqual(["null", "5", "{", undefined].map(parsePayload), [{}, {}, {}, {}]);
});

test("a control says whether it is pressed only when it can be", () => {
  assert.equal(opts({ pressed: false }), ' aria-pressed="false"');
  assert.equal(opts({ pressed: undefined, disabled: true, primary: true }), ' data-primary="1" disabled');
});

test("clocks and initials", () => {
  const clocks = [-3, 3599.9, 3600, 36_000].map(clock);
  assert.deepEqual(clocks, ["00:00", "59:59", "1:00:00", "10:00:00"]);
  const names = ["  ", "li", "abc", "abcd", "Maya Stone"].map(initials);
  assert.deepEqual(names, ["", "Li", "Abc", "AB", "MA"]);
  assert.match(avatar(" "), /<svg/);
});

test("an effect takes only plain attribute names, and a zero counts", () => {
  const drawn = fx("wave", "k", { play: 0, Size: "x", size2: "x", from: "" }, "<i></i>");
  assert.equal(
    drawn,
    '<span class="fx fx-wave" data-fx="wave" data-fx-key="k" data-play="0" aria-hidden="true"><i></i></span>',
  );
});

test("a fixed Arabic sentence that begins with a Latin name says that it is Arabic", () => {
  const words = { en: "Teams or Meet", ar: "Teams أو Google Meet" };
  assert.match(say(words, { lang: "ar" }), /dir="rtl"/);
  assert.match(say(words, { lang: "en" }), /dir="auto"/);
});

test("signs that the font lacks become icons", () => {
  const { icons, words } = splitSigns("Allowed ✓ — restart");
  assert.deepEqual([words, icons.match(/<svg/g)?.length], ["Allowed — restart", 1]);
  assert.equal(splitSigns("⇧⇧ Rewrite text").icons.match(/<svg/g)?.length, 2);
  assert.equal(splitSigns("Plain words").icons, "");
  // Trying each blank as the beginning of a sign's margin would take seconds.
  const before = process.cpuUsage();
  assert.equal(splitSigns(`مسموح${" ".repeat(100_000)}✓`).words, "مسموح");
  assert.ok(process.cpuUsage(before).user < 1_000_000);
});

test("a telephone number keeps its order among Arabic words", () => {
  assert.match(
    t("اتصل على 055-123-4567 أو +966-55-123-4567"),
    /\u200E055-123-4567 أو \u200E\+966-55-123-4567/,
  );
  assert.match(t("خطة 2026-2027، Call 055-123-4567"), /خطة 2026-2027، Call \u200E055/);
  for (const number of ["050 123 4567", "+966 55 123 4567"])
    assert.ok(t(`اتصل على ${number} غدًا`).includes(`\u200E${number}`), number);
  for (const list of ["10 20 30", "25 12 2026", "2026 12 05", "100 200 300"])
    assert.doesNotMatch(t(`الأرقام ${list} هنا`), /\u200E/, list);
  assert.doesNotMatch(t("Call 055-123-4567"), /\u200E/);
});
