import assert from "node:assert/strict";
import { existsSync } from "node:fs";
import { test } from "node:test";
import { appFile } from "./app-files.ts";
import { create } from "./create.ts";

test("the files that every start reads lie where the code looks for them", () => {
  const rules = (["darwin", "win32", "linux"] as const).map((id) => create(id).callRulesFile());
  const { file: trayOfWindows = "" } = create("win32").tray.icon();
  const files = [
    appFile("brand"),
    appFile("packageMetadata"),
    appFile("speechPackage"),
    trayOfWindows,
    ...rules,
  ];
  assert.deepEqual(
    files.filter((file) => !existsSync(file)),
    [],
  );
});
