import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { type TestContext, test } from "node:test";
import { fileURLToPath } from "node:url";
import { isServerOn } from "../../src/account/server-target.ts";
import { readPackageMetadata } from "../../src/app/product.ts";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { buildPages } from "./pages.ts";
import { buildRelease } from "./release.ts";

function project(t: TestContext, files: Record<string, string>): string {
  const root = tempFolder(t);
  mkdirSync(join(root, "dev"));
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
  const appFiles = JSON.stringify(fileURLToPath(new URL("../../src/platform/app-files.ts", import.meta.url)));
  const [rules, script] = ['{ "own": [] }\r\n', "\uFEFFWrite-Output 'ready'\r\n"];
  const root = project(t, {
    "brand.json": "{}",
    "package.json": `{ "name": "app", "version": "1.2.3", "type": "module", "quorvel": { "serverDefault": false }, "scripts": { "start": "x" } }`,
    "src/platform/win32/call-rules.json": rules,
    "helper/win/shiftkey.ps1": script,
    "src/main.ts": `import { readFileSync } from "node:fs"; import { appFile } from ${appFiles};
      for (const file of [appFile("callRulesWindows"), appFile("windowsCompanions") + "/shiftkey.ps1"])
        process.stdout.write(readFileSync(file));`,
  });
  const release = join(root, "release");
  await buildRelease(root, release);
  const packageFile = join(release, "package.json");
  const { quorvel: _, ...metadata } = JSON.parse(readFileSync(packageFile, "utf8"));
  assert.deepEqual(metadata, { name: "app", version: "1.2.3", type: "module", main: "src/main.js" });
  assert.equal(
    isServerOn({}, readPackageMetadata(packageFile), {}),
    true,
    "people who install it have an account",
  );
  // Away from the sources, which would answer for a file that the release lacks.
  const installed = join(tempFolder(t), "installed");
  renameSync(release, installed);
  const read = execFileSync(process.execPath, [join(installed, metadata.main)], { encoding: "utf8" });
  assert.equal(read, rules + script);
});

test("a build's own settings take the examples' place, in the main process and in the pages", async (t) => {
  const settings = "src/client/hosts/build-settings.ts";
  const root = project(t, {
    "brand.json": "{}",
    "package.json": "{}",
    [settings]: `export const HOST = "api.example";`,
    "config/build-settings.ts": `export const HOST = "api.real";`,
    "src/main.ts": `import { HOST } from "./client/hosts/build-settings.ts"; console.log(HOST);`,
    "src/ui/page/window.html": "",
    "src/ui/page/window.ts": `import { HOST } from "../../client/hosts/build-settings.ts"; document.title = HOST;`,
  });
  const release = join(root, "release");
  await buildRelease(root, release);
  for (const file of ["src/main.js", "dist/pages/ui/window.js"])
    assert.match(readFileSync(join(release, file), "utf8"), /api\.real/, file);
});
