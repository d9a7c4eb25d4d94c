/*
 * `npm run screens` draws the app window's sample states into dist/screens/, in both languages, wide and narrow, with
 * and without motion. Words choose among the file names: `npm run screens -- home ar`, `npm run screens -- settings
 * 820 still`. A size such as 1280x2400 takes the place of the usual two, and `contrast` the usual colours'.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { allSamples } from "../../src/ui/testing/all-samples.ts";
import { appHtml } from "../../src/ui/views/whole-page.ts";
import { createPhotographer } from "../screens/photographer.ts";

const asked = process.argv.slice(2);
const contrast = asked.includes("contrast");
const own = asked.filter((word) => /^\d+x\d+$/.test(word));
const words = asked.filter((word) => !own.includes(word) && word !== "contrast");
const sizes = own.length ? own : ["1280x820", "820x560"];

const folder = join(process.cwd(), "dist/screens");
mkdirSync(folder, { recursive: true });
const photographer = await createPhotographer(process.cwd());
let count = 0;
for (const [name, sampleIn] of Object.entries(allSamples))
  for (const lang of ["ar", "en"] as const)
    for (const size of sizes)
      for (const still of [false, true]) {
        const [width = 0, height = 0] = size.split("x").map(Number);
        const parts = [
          ...name.split(/[^\p{L}\d]+/u),
          lang,
          String(width),
          ...(still ? ["still"] : []),
          ...(contrast ? ["contrast"] : []),
        ];
        if (!words.every((word) => parts.includes(word))) continue;
        const { state, ui } = sampleIn(lang);
        const html = appHtml(state, { ...ui, reduce: still });
        const picture = await photographer.take({
          html,
          lang,
          os: ui.os,
          width,
          height,
          still,
          contrast,
          preview: ui.preview ?? null,
        });
        writeFileSync(join(folder, `${parts.join("-")}.png`), picture);
        count++;
      }
await photographer.stop();
console.log(count ? `${count} pictures in ${folder}` : "No sample state has these words in its name.");
