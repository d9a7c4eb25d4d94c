import assert from "node:assert/strict";
import { test } from "node:test";
import { until } from "../../../base/testing/until.ts";
import { allSamples } from "../../testing/all-samples.ts";
import { windowPage } from "../testing/window-page.ts";

test("the list asks for more meetings once at each end, also when another filter's list is as long", async (t) => {
  const page = await windowPage(t);
  const { state } = allSamples["meetings: list"]!("en");
  const list = state.meetings!;
  const [row] = list.items.filter(({ series, live }) => !series && !live);
  const show = (count: number, forMe = false) => {
    const items = Array.from({ length: count }, (_, i) => ({ ...row!, id: `m${i}`, title: `Meeting ${i}` }));
    return page.push({
      ...state,
      meetings: { ...list, items, more: true, filters: { ...list.filters, forMe } },
    });
  };
  /** How often more was asked for after the list was scrolled down, up and down again. */
  const asked = async () => {
    for (const top of [1e6, 0, 1e6]) {
      await page.run(`void (document.querySelector(".main").scrollTop = ${top})`);
      await page.wait(150);
    }
    const asks = () => page.sent().filter(([name]) => name === "meetings:more").length;
    await until(() => asks() > 0, "a question for more");
    const count = asks();
    page.forget();
    return count;
  };
  await show(30);
  assert.equal(await asked(), 1);
  await show(60);
  assert.equal(await asked(), 1);
  await show(30);
  assert.equal(await asked(), 1);
  await show(30, true);
  assert.equal(await asked(), 1);
});
