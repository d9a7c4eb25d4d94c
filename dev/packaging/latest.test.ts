import assert from "node:assert/strict";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { systemClock } from "../../src/base/clock.ts";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { createUpdater } from "../../src/updates/index.ts";
import { writeLatest } from "./latest.ts";

const notes = { en: ["Faster minutes"], ar: ["محاضر أسرع"] };

test("an installed copy takes the packages that latest.json names, and none with a changed byte", async (t) => {
  const folder = tempFolder(t);
  const names = { "mac-arm64": "Quorvane-1.3.0-arm64.dmg", "win-x64": "Quorvane-1.3.0-x64.exe" };
  writeFileSync(join(folder, "Quorvane-1.2.0-x64.exe"), "the version before");
  writeFileSync(join(folder, names["mac-arm64"]), Buffer.alloc(100_000, "image "));
  assert.deepEqual(writeLatest({ folder, version: "1.3.0", notes }), ["win-x64"]);
  writeFileSync(join(folder, names["win-x64"]), Buffer.alloc(90_000, "installer "));
  assert.deepEqual(writeLatest({ folder, version: "1.3.0", notes }), []);

  for (const [platformKey, name] of Object.entries(names) as [keyof typeof names, string][]) {
    const copy = createUpdater({
      enabled: true,
      currentVersion: "1.2.0",
      platformKey,
      dir: join(folder, "updates"),
      fetch: async (address) =>
        new Response(new Uint8Array(readFileSync(join(folder, String(address).split("/").at(-1)!)))),
      hostSwitch: { wrap: (fetch) => fetch },
      installer: { install: async () => ({ ok: true }) },
      busy: () => false,
      quit() {},
      onChange() {},
      log() {},
      clock: systemClock,
    });
    assert.deepEqual(await copy.check(), { ok: true, newer: true, version: "1.3.0" }, name);
    assert.deepEqual(await copy.apply(), { ok: true }, name);
    const data = readFileSync(join(folder, name));
    data[5000]! ^= 1;
    writeFileSync(join(folder, name), data);
    assert.deepEqual(await copy.apply(), { ok: false, error: "bad_sha256" }, name);
  }
});

test("release notes in one language alone are no release notes", (t) => {
  const folder = tempFolder(t);
  writeFileSync(join(folder, "Quorvane-1.3.0-x64.exe"), "installer");
  assert.throws(() => writeLatest({ folder, version: "1.3.0", notes: { ...notes, ar: [] } }), /win-x64/);
});
