import assert from "node:assert/strict";
import { test } from "node:test";
import { isPackagedShell, isRelease, unpackedDir } from "./release.ts";

test("only the archive itself is the archive, not a name that begins like it", () => {
  const cases: [dir: string, inside: boolean, unpacked: string][] = [
    ["/K.app/Resources/app.archive", true, "/K.app/Resources/app.archive.unpacked"],
    ["C:\\Kavo\\app.archive\\src", true, "C:\\Kavo\\app.archive.unpacked\\src"],
    ["/K.app/Resources/app.archive-old/src", false, "/K.app/Resources/app.archive-old/src"],
    ["/K.app/Resources/my-app.archive", false, "/K.app/Resources/my-app.archive"],
    ["/home/sara/quorvane", false, "/home/sara/quorvane"],
  ];
  for (const [dir, inside, unpacked] of cases) {
    assert.equal(isRelease({ packaged: true, dir }), inside, dir);
    assert.equal(isRelease({ packaged: false, dir }), false, dir);
    assert.equal(unpackedDir(dir), unpacked);
  }
});

test("a shell from the build tools or with a folder to run is no packaged application", () => {
  const versions = { "desktop-shell": "1.0" };
  const execPath = "/Applications/Kavo.app/Contents/MacOS/Kavo";
  assert.equal(isPackagedShell({ versions, execPath }), true);
  assert.equal(isPackagedShell({ versions: process.versions, execPath }), false);
  assert.equal(isPackagedShell({ versions, execPath, defaultApp: true }), false);
  const tools = "C:\\repo\\node_modules\\desktop-shell\\dist\\shell.exe";
  assert.equal(isPackagedShell({ versions, execPath: tools }), false);
});
