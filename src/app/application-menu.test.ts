import assert from "node:assert/strict";
import { test } from "node:test";
import { template } from "./application-menu.ts";

test("the menu bar names the application as people know it, and as Kavo where it has no such name", () => {
  const labels = (display?: string) => [...JSON.stringify(template(display)).matchAll(/"label":"([^"]*)"/g)];
  const texts = (display?: string) => labels(display).map(([, label]) => label);
  assert.deepEqual(texts(" Minutes "), [
    "Minutes",
    "About Minutes",
    "Hide Minutes",
    "Quit Minutes",
    "File",
    "Window",
  ]);
  assert.equal(texts("  ")[1], "About Kavo");
  assert.equal(texts()[1], "About Kavo");
});
