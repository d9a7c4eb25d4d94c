import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { readBrand, readPackageMetadata } from "./product.ts";

test("a copy of the application without a name doesn't start, and what else is missing has its usual value", (t) => {
  const file = join(tempFolder(t), "brand.json");
  for (const text of ["{", "[]", '{"name":7}']) {
    writeFileSync(file, text);
    assert.throws(() => readBrand(file), /not whole/, text);
  }
  writeFileSync(file, '{"name":"Quorvane","display":null,"tray":1}');
  const name = "Quorvane";
  assert.deepEqual(readBrand(file), {
    name,
    display: name,
    tray: "",
    releaseBundleId: "com.quorvane.desktop",
  });
  assert.deepEqual(readPackageMetadata(file), { version: "0", serverDefault: false, serverUrl: "" });
});
