import assert from "node:assert/strict";
import { test } from "node:test";
import { isPackagedShell, isRelease, unpackedDir } from "./release.ts";

test("a release runs from its archive, not from a folder that is only named like it", () => {
  const cases: [dir: string, inside: boolean, unpacked: string][] = [
    ["/K.app/Resources/app.asar", true, "/K.app/Resources/app.asar.unpacked"],
    ["C:\\Kavo\\app.asar\\src", true, "C:\\Kavo\\app.asar.unpacked\\src"],
    ["/K.app/Resources/app.asar-old/src", false, "/K.app/Resources/app.asar-old/src"],
    ["/K.app/Resources/my-app.asar", false, "/K.app/Resources/my-app.asar"],
    ["/home/sara/quorvane", false, "/home/sara/quorvane"],
  ];
  for (const [dir, inside, unpacked] of cases) {
    assert.equal(isRelease({ packaged: true, dir }), inside, dir);
    assert.equal(isRelease({ packaged: false, dir }), false, dir);
    assert.equal(unpackedDir(dir), unpacked);
  }
});

test("a shell from the build tools or with a folder to run is no packaged application", () => {
  const versions = { electron: "1.0" };
  const execPath = "/Applications/Kavo.app/Contents/MacOS/Kavo";
  assert.equal(isPackagedShell({ versions, execPath }), true);
  assert.equal(isPackagedShell({ versions: process.versions, execPath }), false);
  assert.equal(isPackagedShell({ versions, execPath, defaultApp: true }), false);
  const tools = "C:\\repo\\node_modules\\electron\\dist\\electron.exe";
  assert.equal(isPackagedShell({ versions, execPath: tools }), false);
});
