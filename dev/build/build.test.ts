import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { type TestContext, test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { buildPages } from "./pages.ts";
import { buildRelease } from "./release.ts";

function project(t: TestContext, files: Record<string, string>): string {
  const root = tempFolder(t);
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), text);
  }
  return root;
}

test("pages, their styles and their bridges lie together by room, ready to load from a file", async (t) => {
  const root = project(t, {
    "src/shell/page/notice.html": "<title>كافو</title>",
    "src/shell/page/notice.ts": `import { word } from "./word.ts"; document.title = word;`,
    "src/shell/page/notice.css": `@import "./base.css";`,
    "src/shell/page/base.css": "p { color: red }",
    "src/shell/page/word.ts": `export const word = "محضر";`,
    "src/shell/page/pills-bridge.ts": "bridgePort.send('ready');",
    "src/shell/main-process.ts": `import "node:fs";`,
  });
  await buildPages(root, join(root, "out"));
  const read = (name: string) => readFileSync(join(root, "out/shell", name), "utf8");
  assert.match(read("notice.html"), /كافو/);
  assert.match(read("notice.js"), /محضر/);
  assert.doesNotMatch(read("notice.js"), /^(import|export) /m);
  assert.match(read("notice.css"), /color: red/);
  assert.match(read("pills-bridge.js"), /ready/);
  assert.equal(existsSync(join(root, "out/shell/word.js")), false);
});

test("a page that reaches Node.js, even by way of another file, fails the build", async (t) => {
  const root = project(t, {
    "src/shell/page/notice.html": "",
    "src/shell/page/notice.ts": `import "../store.ts";`,
    "src/shell/store.ts": `import { readFileSync } from "node:fs"; console.log(readFileSync("x"));`,
  });
  await assert.rejects(buildPages(root, join(root, "out")), /node:fs/);
});

test("a release finds beside its one file what the sources find beside them, byte for byte", async (t) => {
  const rules = '{ "own": [] }\r\n';
  const root = project(t, {
    "brand.json": "{}",
    "package.json": `{ "name": "app", "version": "1.2.3", "type": "module", "scripts": { "start": "x" } }`,
    "src/call-rules.json": rules,
    "src/main.ts": `import { readFileSync } from "node:fs"; import { rules } from "./calls/rules.ts";
      process.stdout.write(readFileSync(new URL(rules, import.meta.url)));`,
    "src/calls/rules.ts": `export const rules: string = "./call-rules.json";`,
  });
  const release = join(root, "release");
  await buildRelease(root, release);
  const metadata = JSON.parse(readFileSync(join(release, "package.json"), "utf8"));
  assert.deepEqual(metadata, { name: "app", version: "1.2.3", type: "module", main: "src/main.js" });
  assert.equal(execFileSync(process.execPath, [join(release, metadata.main)], { encoding: "utf8" }), rules);
});
