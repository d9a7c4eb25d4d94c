import assert from "node:assert/strict";
import { test } from "node:test";
import { allSamples } from "../testing/all-samples.ts";
import { windowPage } from "./testing/window-page.ts";

test("the keyboard alone leads through an Arabic window", async (t) => {
  const page = await windowPage(t, { lang: "ar" });
  const show = (name: string) => page.push(allSamples[name]!("ar").state);
  const focused = async () =>
    String(
      await page.run(`(() => {
        const { id, className, dataset, value } = document.activeElement;
        return [id, className, dataset.a, dataset.f, value].filter(Boolean).join(" ");
      })()`),
    );
  const sent = () =>
    page
      .sent()
      .splice(0)
      .map(([name, payload]) => `${name} ${JSON.stringify(payload)}`);

  await show("meetings: list");
  // On an Arabic keyboard the key of K types ن.
  await page.keyAt("KeyK", "ن", "control");
  assert.deepEqual(page.sent().at(-1), ["nav", { view: "home", id: "meetings" }]);
  await show("home: own tasks");
  assert.equal(await focused(), "query");
  await page.type("مه");
  await page.wait(400);
  await page.key("Enter");
  assert.equal(await page.run(`document.querySelector("#pick") !== null`), true, "a shortcut opens its list");
  assert.equal(
    sent().some((one) => one.startsWith("search")),
    false,
    "and searches for nothing",
  );
  await page.key("Escape");
  assert.equal(await page.run(`document.querySelector("#pick") === null`), true);
  await page.type("المستودع");
  await page.wait(400);
  assert.deepEqual(page.sent().at(-1), ["search", { query: "المستودع" }]);

  await show("meetings: list");
  await page.run(`document.querySelector(".mrow[data-pv]").focus()`);
  await page.key(" ");
  assert.equal(await page.run(`document.querySelectorAll(".mprev.show").length`), 1);
  await page.key(" ");
  assert.equal(await page.run(`document.querySelectorAll(".mprev.show").length`), 0);

  await page.run(`document.querySelector("[data-del] .mrow").focus()`);
});
