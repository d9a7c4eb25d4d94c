import assert from "node:assert/strict";
import { EventEmitter, once } from "node:events";
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { type TestContext, test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { create } from "./create.ts";
import type { AppProcess } from "./system-facts.ts";
import { recordDigests } from "./tools/hash-helpers.ts";
import { encodedCommand, MAX_CMD, psLiteral } from "./verified-script.ts";

/** An installed application with both companions; small programs take the place of Windows' own and say their arguments. */
function installed(t: TestContext) {
  const appFolder = tempFolder(t);
  const scripts = join(appFolder, "helper", "win");
  const tools = join(appFolder, "tools");
  const digestsFile = join(appFolder, "win32-hashes.json");
  mkdirSync(scripts, { recursive: true });
  mkdirSync(tools);
  const shiftkey = join(scripts, "shiftkey.ps1");
  writeFileSync(shiftkey, "\uFEFFWrite-Output 'ready'\r\n");
  writeFileSync(join(scripts, "calldetect.ps1"), "param($rules)\r\nGet-Content $rules\r\n");
  for (const [tool, script] of [
    ["powershell.exe", 'printf "%s\\n" "$@"'],
    [
      "taskkill",
      `printf "%s " "$@" > "${appFolder}/killed.new"; mv "${appFolder}/killed.new" "${appFolder}/killed"`,
    ],
  ] as const) {
    writeFileSync(join(tools, tool), `#!/bin/sh\n${script}\n`);
    chmodSync(join(tools, tool), 0o755);
  }
  const said: string[] = [];
  for (const stream of ["log", "error"] as const)
    t.mock.method(console, stream, (line: string) => said.push(line));
  recordDigests({ check: false, folder: scripts, out: digestsFile });
  const app = Object.assign(new EventEmitter(), {
    env: { PATH: `${tools}:${process.env.PATH}` },
    versions: {},
    execPath: "",
    pid: process.pid,
    arch: "x64",
  }) as AppProcess & EventEmitter;
  const platform = create("win32", { appFolder, digestsFile, process: app });
  return { platform, app, appFolder, scripts, shiftkey, digestsFile, said };
}

const ON = { win: { shiftHelper: true } };

test("a companion runs from the bytes that were checked, with its argument whole", async (t) => {
  const { platform } = installed(t);
  const child = platform.spawnCallHelper("C:\\Users\\O’Brien\\it's.json")!;
  const [profile, policy, bypass, flag, command] = (await text(child.stdout!)).trim().split("\n");
  assert.deepEqual(
    [profile, policy, bypass, flag],
    ["-NoProfile", "-ExecutionPolicy", "Bypass", "-EncodedCommand"],
  );
  assert.equal(
    Buffer.from(command!, "base64").toString("utf16le"),
    "& {\nparam($rules)\r\nGet-Content $rules\r\n\n} 'C:\\Users\\O’’Brien\\it''s.json'",
  );
});

test("a script that isn't exactly the recorded one never starts", async (t) => {
  const { platform, scripts, shiftkey, digestsFile } = installed(t);
  const started = async () => {
    const child = platform.spawnShiftHelper(ON);
    if (child) await once(child, "close");
    return child !== null;
  };
  assert.equal(await started(), true);
  const digests = readFileSync(digestsFile, "utf8");
  const original = readFileSync(shiftkey);

  writeFileSync(
    digestsFile,
    digests.replace(/[0-9a-f]{64}/g, (digest) => digest.toUpperCase()),
  );
  assert.equal(await started(), true, "a digest in capitals");
  for (const [what, text] of [
    ["a digest cut short", digests.replace(/[0-9a-f]"(,?\n)/g, '"$1')],
    ["no entry", "{}"],
    ["no JSON", "digests"],
  ] as const) {
    writeFileSync(digestsFile, text);
    assert.equal(await started(), false, what);
  }
  writeFileSync(digestsFile, digests);
  writeFileSync(shiftkey, original.toString("utf8").replace("\r\n", "\n"));
  assert.equal(await started(), false, "another line ending");

  const fits = (text: string) => encodedCommand(text, []).length <= MAX_CMD;
  let long = "#";
  while (fits(`${long}#`)) long += "#";
  for (const [text, starts] of [
    [long, true],
    [`${long}#`, false],
  ] as const) {
    writeFileSync(shiftkey, text);
    recordDigests({ check: false, folder: scripts, out: digestsFile });
    assert.equal(await started(), starts, `${text.length} characters`);
  }
});

test("the switches of the settings decide which companion starts", (t) => {
  const { platform } = installed(t);
  assert.equal(platform.spawnShiftHelper(), null);
  assert.equal(platform.spawnShiftHelper({ win: { shiftHelper: "true" } }), null);
  assert.equal(platform.spawnCallHelper("rules.json", { win: { callDetect: false } }), null);
  assert.notEqual(platform.spawnCallHelper("rules.json", { win: {} }), null);
});

test("the application's exit ends a child with all that it started, and an ended child is forgotten", async (t) => {
  const { platform, app, appFolder } = installed(t);
  await once(platform.guardedSpawn("/bin/sh", ["-c", "exit 0"]), "exit");
  assert.equal(app.listenerCount("exit"), 0);
  const child = platform.guardedSpawn("sleep", [30]);
  app.emit("exit");
  await until(() => existsSync(join(appFolder, "killed")), "taskkill");
  assert.equal(readFileSync(join(appFolder, "killed"), "utf8"), `/PID ${child.pid} /T /F `);
  child.kill();
});

test("the check of the recorded digests tells when a script has changed", (t) => {
  const { scripts, shiftkey, digestsFile: out, said } = installed(t);
  said.length = 0;
  assert.equal(recordDigests({ check: true, folder: scripts, out }), 0);
  const before = readFileSync(out, "utf8");
  writeFileSync(shiftkey, "changed");
  assert.equal(recordDigests({ check: true, folder: scripts, out }), 1);
  assert.equal(readFileSync(out, "utf8"), before);
  assert.match(said.join("\n"), /^ok\n.*win32-hashes\.json is stale/);
});

test("every quotation mark that PowerShell ends a literal at is doubled", () => {
  assert.equal(psLiteral("a' ; ‘b‛ $(x)"), "'a'' ; ‘‘b‛‛ $(x)'");
});
