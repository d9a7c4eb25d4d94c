import assert from "node:assert/strict";
import { test } from "node:test";
import { windowPage } from "../page/testing/window-page.ts";
import { allSamples } from "../testing/all-samples.ts";

test("with a contrast theme done tasks differ from open ones, and the record button can be seen", async (t) => {
  const page = await windowPage(t);
  await page.desktop.hand.useContrastTheme(page.window);
  const show = (name: string) => page.push(allSamples[name]!("en").state);
  /** The colours of what a selector finds, and of its page. */
  const colours = (selector: string) =>
    page.run(`[${JSON.stringify(selector)}, "body"]
      .map((one) => getComputedStyle(document.querySelector(one)).backgroundColor)`) as Promise<string[]>;
  const edge = (selector: string) =>
    page.run(`getComputedStyle(document.querySelector(${JSON.stringify(selector)})).outlineWidth`);

  await show("minutes");
  const signs = await page.run(`[...document.querySelectorAll(".todo .tick")]
    .map((tick) => tick.ariaChecked + " " + getComputedStyle(tick.querySelector("svg")).visibility)`);
  assert.deepEqual(signs, ["false hidden", "false hidden", "true visible"]);
  assert.deepEqual([await edge(".pbtn.out"), await edge(".nav.on")], ["1px", "3px"]);

  await show("home: own tasks");
  const [record, ground] = await colours(".rb-glyph");
  assert.notEqual(record, ground);
  await show("recording notice: first");
  const [knob, sheet] = await colours(".knob");
  assert.notEqual(knob, sheet);
});
