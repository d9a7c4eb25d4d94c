import assert from "node:assert/strict";
import { test } from "node:test";
import { minutes } from "../testing/minutes-samples.ts";
import { sample } from "../testing/sample.ts";
import { windowPage } from "./testing/window-page.ts";

test("what an Arabic window says stands in the column of English minutes", async (t) => {
  const page = await windowPage(t, { lang: "ar" });
  const meeting = minutes("en", { silenceHint: "انتهى الاجتماع بعد 5 دقائق من الهدوء.", error: "x" });
  await page.push(sample("ar", { view: "meeting", meeting }).state);
  /** Where what is inside begins, not the box around it. */
  const left = (selector: string) =>
    page.run(`(() => {
      const words = document.createRange();
      words.selectNodeContents(document.querySelector("${selector}"));
      return Math.round(words.getBoundingClientRect().left);
    })()`);
  const column = await left("#mtitle");
  for (const words of [".mnote", ".callout .baracts", ".dmline", ".hintline"])
    assert.equal(await left(words), column, words);
});
