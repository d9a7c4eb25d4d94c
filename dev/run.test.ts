import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { copyFileSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { test } from "node:test";
import { fileURLToPath } from "node:url";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";

const root = fileURLToPath(new URL("..", import.meta.url));

test("after an edit that doesn't run, the next edit starts the command again", async (t) => {
  const folder = tempFolder(t);
  for (const name of ["src", "dev/commands"]) mkdirSync(join(folder, name), { recursive: true });
  for (const name of ["dev/run.mjs", "dev/system-tools.mjs", "package-lock.json", "package.json"])
    copyFileSync(join(root, name), join(folder, name));
  // Packages that somebody has installed by hand.
  symlinkSync(join(root, "node_modules"), join(folder, "node_modules"));
  const command = join(folder, "dev/commands/call.ts");
  const edit = (code: string) =>
    writeFileSync(
      command,
      `import { writeFileSync } from "node:fs"; writeFileSync("ran", process.argv.slice(2) + ";", { flag: "a" }); ${code}`,
    );
  edit(`writeFileSync("${command}", "const half ="); process.exit(75);`);

  const child = spawn(process.execPath, ["dev/run.mjs", "call", "--no-server", "teams"], { cwd: folder });
  t.after(() => child.kill());
  const said = text(child.stdout);
  let complained = "";
  child.stderr.on("data", (words) => {
    complained += words;
  });
  await until(() => complained.includes("next edit"), "the complaint");
  edit("process.exit(0);");
  assert.equal(await new Promise((done) => child.on("exit", done)), 0);
  assert.equal(await said, "");
  assert.equal(readFileSync(join(folder, "ran"), "utf8"), "--no-server,teams;teams;");
});
