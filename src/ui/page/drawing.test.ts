import assert from "node:assert/strict";
import { test } from "node:test";
import { allSamples } from "../testing/all-samples.ts";
import { windowPage } from "./testing/window-page.ts";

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
  for (const lang of ["en", "ar"] as const) {
    const page = await windowPage(t, { lang });
    const show = async (name: string) => {
      await page.push(allSamples[name]!(lang).state);
      return page.run(CONTENT);
    };
    const names = Object.keys(allSamples);
    for (const [place, name] of names.entries()) {
      await show("sign-in");
      const alone = await show(name);
      await show(names[(place * 7 + 3) % names.length]!);
      assert.deepEqual({ name, page: await show(name) }, { name, page: alone });
    }
  }
});
