import assert from "node:assert/strict";
import { test } from "node:test";
import { windowPage } from "../page/testing/window-page.ts";
import type { ReminderStrip } from "../state/index.ts";
import { allSamples } from "../testing/all-samples.ts";
import { minutes } from "../testing/minutes-samples.ts";
import { sample } from "../testing/sample.ts";

test("an Arabic window's notes stand in one column with the words of English minutes", async (t) => {
  const page = await windowPage(t, { lang: "ar" });
  const reminders = { items: [{ id: "c1", text: "Call", at: null, atS: null, checked: false }] };
  const meeting = minutes("en", {
    silenceHint: "انتهى الاجتماع بعد 5 دقائق من الهدوء.",
    error: "x",
    attendees: ["فيصل العتيبي", "عمر صالح", "Maha"],
    reminders: reminders as unknown as ReminderStrip,
  });
  await page.push(sample("ar", { view: "meeting", meeting }).state);
  /** Where the words begin, not the box around them. */
  const left = (selector: string) =>
    page.run(`(() => {
      const words = document.createRange();
      words.selectNodeContents(document.querySelector(${JSON.stringify(selector)}));
      return Math.round(words.getBoundingClientRect().left);
    })()`);
  const column = await left("#mtitle");
  const people = '[aria-labelledby="sec-attendees"] .chips';
  for (const words of [".mnote", ".callout .baracts", ".dmline", ".hintline", ".otstrip ul", people])
    assert.equal(await left(words), column, words);
});

test("a name in the other script is cut at its own end, with room for the dots", async (t) => {
  const page = await windowPage(t);
  page.window.setBounds({ width: 820, height: 560 });
  const long = "مراجعة عقد الصيانة مع شركة International Maintenance Services وموعد التسليم";
  const { state } = allSamples["live: follow-ups and answers wanted"]!("en");
  const recent = state.home.recent.slice(0, 2).map((row, i) => ({ ...row, title: i ? "مراجعة" : long }));
  const live = { ...state.live!, title: `${long}، و${long}` } as typeof state.live;
  await page.push({ ...state, live, home: { ...state.home, recent } });
  /** How far the first word stands from both edges of its place. */
  const first = (selector: string) =>
    page.run(`(() => {
      const element = document.querySelector(${JSON.stringify(selector)});
      const word = document.createRange();
      word.setStart(element.firstChild, 0);
      word.setEnd(element.firstChild, 6);
      const [own, place] = [word.getBoundingClientRect(), element.getBoundingClientRect()];
      return [own.left - place.left, place.right - own.right].map(Math.round);
    })()`) as Promise<[number, number]>;
  const [, cut] = await first(".nav.sub .cut");
  assert.equal(cut, 0, "the cut one begins on its own side: the dots stand inside");
  const [short] = await first(".nav.sub + .nav.sub .cut");
  assert.equal(short, 0, "a whole one begins where the list does");
  const { scrollHeight, clientHeight } = (await page.run(`(({ scrollHeight, clientHeight }) =>
    ({ scrollHeight, clientHeight }))(document.querySelector(".lhead h1 > .cut"))`)) as Element;
  assert.ok(scrollHeight <= clientHeight + 2, "the title ends before its last line is full");
});
