import assert from "node:assert/strict";
import { test } from "node:test";
import { HOST_PAIRS } from "../client/index.ts";
import { parseManifest } from "./manifest.ts";
import { cmpVersion } from "./version.ts";

const host = HOST_PAIRS[0].legacy;
const ENTRY = { url: `https://${host}/download/app.dmg`, sha256: "A".repeat(64), size: 10 };
const read = (entry: object, manifest: object = {}) =>
  parseManifest(
    JSON.stringify({ schema: 1, version: " v1.3 ", platforms: { "mac-arm64": entry }, ...manifest }),
    "mac-arm64",
  );

test("a manifest offers a package of the maker's hosts only, with a digest and a possible size", () => {
  assert.deepEqual(read(ENTRY), {
    version: "v1.3",
    notes: { en: [], ar: [] },
    entry: { ...ENTRY, sha256: "a".repeat(64) },
  });
  const refused: [object, object?][] = [
    [{ ...ENTRY, url: `http://${host}/download/app.dmg` }],
    [{ ...ENTRY, url: `https://${host}:443/download/app.dmg` }],
    [{ ...ENTRY, url: `https://me@${host}/download/app.dmg` }],
    [{ ...ENTRY, url: "https://elsewhere.example/download/app.dmg" }],
    [{ ...ENTRY, url: `https://${host}.elsewhere.example/download/app.dmg` }],
    [{ ...ENTRY, url: `https://${host}/files/app.dmg` }],
    [{ ...ENTRY, url: `https://${host}/download/../app.dmg` }],
    [{ ...ENTRY, url: `https://${host}/download/%2e%2e/app.dmg` }],
    [{ ...ENTRY, sha256: "a".repeat(63) }],
    [{ ...ENTRY, size: null }],
    [{ ...ENTRY, size: 734_003_201 }],
    [{ ...ENTRY, size: 0.5 }],
    [ENTRY, { schema: 2 }],
    [ENTRY, { version: "newest" }],
    [ENTRY, { platforms: { "win-x64": ENTRY } }],
  ];
  for (const [entry, manifest] of refused)
    assert.equal(read(entry, manifest), null, JSON.stringify({ entry, manifest }));
  assert.equal(parseManifest("<html>", "mac-arm64"), null);
});

test("what is new is told in five short lines", () => {
  const lines = [" ", 7, "one\n  line", "x".repeat(300), "3", "4", "5", "6"];
  assert.deepEqual(read(ENTRY, { notes: { en: lines, ar: "text" } })?.notes, {
    en: ["one line", "x".repeat(160), "3", "4", "5"],
    ar: [],
  });
});

test("versions are ordered as people count them", () => {
  const ascending =
    "0.9.0 0.10.0 1.2.3-1 1.2.3-alpha 1.2.3-alpha.1 1.2.3-beta.2 1.2.3-beta.10 1.2.3-rc.1 1.2.3";
  const versions = ascending.split(" ");
  for (const [i, one] of versions.entries())
    for (const [j, other] of versions.entries())
      assert.equal(cmpVersion(one, other), Math.sign(i - j), `${one} and ${other}`);
  assert.equal(cmpVersion("v1.2", "1.2.0+5"), 0);
  assert.equal(cmpVersion("1.2.3.4", "1.0"), null);
  assert.equal(cmpVersion("1.0", ""), null);
});
