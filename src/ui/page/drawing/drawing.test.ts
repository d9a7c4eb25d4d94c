import assert from "node:assert/strict";
import { test } from "node:test";
import { allSamples } from "../../testing/all-samples.ts";
import { windowPage } from "../testing/window-page.ts";

/** What stands on the page, a line for each element and text, without the marks that the page itself sets. */
const CONTENT = `(() => {
  const marks = ["seen", "morph", "typing", "show"];
  const lines = [];
  const read = (node, deep) => {
    if (!(node instanceof Element)) return void lines.push(deep + node.nodeValue);
    const classes = [...node.classList].filter((name) => !marks.includes(name)).sort();
    const own = node.matches(".mprev") ? ["hidden"] : [];
    const rest = [...node.attributes]
      .filter(({ name }) => !["class", "style", "inert", ...own].includes(name))
      .map(({ name, value }) => name + "=" + value);
    lines.push(deep + [node.localName, ...classes, ...rest.sort()].join(" "));
    if (!node.dataset.fx) for (const child of node.childNodes) read(child, deep + " ");
  };
  read(document.getElementById("app"), "");
  return lines;
})()`;

test("whatever was shown before, a state is drawn whole", async (t) => {
  const page = await windowPage(t);
  const show = (name: string) => page.push(allSamples[name]!("en").state);
  const names = Object.keys(allSamples);
  for (const [place, name] of names.entries()) {
    await show("sign-in");
    await show(name);
    const alone = await page.run(CONTENT);
    await show(names[(place * 7 + 3) % names.length]!);
    await show(name);
    assert.deepEqual({ name, page: await page.run(CONTENT) }, { name, page: alone });
  }
});

test("a page that may neither keep nor move anything draws every screen all the same, and sends", async (t) => {
  const refuse = (name: string) =>
    `Object.defineProperty(window, "${name}", { get() { throw new Error("refused"); } })`;
  const still = `Element.prototype.animate = () => { throw new Error("refused"); }`;
  const first = [refuse("localStorage"), refuse("sessionStorage"), still].join(";");
  const page = await windowPage(t, { first });
  for (const [name, sample] of Object.entries(allSamples)) {
    await page.push(sample("en").state);
    assert.equal(await page.run(`document.getElementById("app").childElementCount > 0`), true, name);
  }
  await page.push(allSamples["settings: all groups open"]!("en").state);
  await page.click(".shead");
  await page.click(".sidetog");
  await page.click('.side [data-a="nav"]');
  assert.ok(page.sent().some(([action]) => action === "nav"));
  assert.equal(await page.run(`document.querySelector(".side-min") !== null`), true);
});
