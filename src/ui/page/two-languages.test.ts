import assert from "node:assert/strict";
import { test } from "node:test";
import type { ReminderStrip } from "../state/index.ts";
import { minutes } from "../testing/minutes-samples.ts";
import { sample } from "../testing/sample.ts";
import { windowPage } from "./testing/window-page.ts";

test("what an Arabic window says stands in the column of English minutes", async (t) => {
  const page = await windowPage(t, { lang: "ar" });
  const reminders = { items: [{ id: "c1", text: "Call", at: null, atS: null, checked: false }] };
  const meeting = minutes("en", {
    silenceHint: "انتهى الاجتماع بعد 5 دقائق من الهدوء.",
    error: "x",
    attendees: ["فيصل العتيبي", "عمر صالح", "Maha"],
    reminders: reminders as unknown as ReminderStrip,
  });
  await page.push(sample("ar", { view: "meeting", meeting }).state);
  /** Where what is inside begins, not the box around it. */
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
