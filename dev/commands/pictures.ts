// `npm run pictures` starts the application off screen and takes the pictures of its window that the README opens with.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { buildPages } from "../build/pages.ts";
import { takePicture } from "../pictures/take-picture.ts";

const root = process.cwd();
const pages = join(root, "dist/pictures");
await buildPages(root, pages);
for (const lang of ["en", "ar"] as const) {
  const file = `dev/pictures/window-${lang}.png`;
  writeFileSync(join(root, file), await takePicture(pages, lang));
  console.log(file);
}
process.exit(0);
