import assert from "node:assert/strict";
import { test } from "node:test";
import { HOST_PAIRS } from "../client/hosts/build-settings.ts";
import { isServerOn, serverTarget } from "./server-target.ts";

const [{ preferred, legacy }] = HOST_PAIRS;

test("a release talks to its own server, and only a developer's run to another", () => {
  const fixed = { baseUrl: `https://${preferred}`, allowHttpLocal: false };
  const local = " http://127.0.0.1:8787 ";
  const cases: [release: boolean, variable: string, saved: string, target: object, ignored: boolean][] = [
    [true, local, "", fixed, true],
    [true, "", "https://elsewhere.example", fixed, true],
    [true, " ", `https://${legacy}`, fixed, false],
    [false, local, "https://elsewhere.example", { baseUrl: local.trim(), allowHttpLocal: true }, false],
    [
      false,
      "",
      "https://elsewhere.example",
      { baseUrl: "https://elsewhere.example", allowHttpLocal: false },
      false,
    ],
    [false, "", "", fixed, false],
  ];
  for (const [release, variable, url, target, ignored] of cases) {
    const logged: string[] = [];
    const env = { QUORVEL_SERVER_URL: variable };
    assert.deepEqual(
      serverTarget({ env, release, metadata: {} }, { url }, (event) => logged.push(event)),
      target,
    );
    assert.equal(logged.includes("server-url-ignored"), ignored);
  }
});

test("the account is on by the developer's word, else by the person's, else by the build's", () => {
  const shipped = { serverDefault: true };
  assert.equal(isServerOn({ QUORVEL_SERVER: "1" }, {}, { enabled: false }), true);
  assert.equal(isServerOn({}, shipped, { enabled: false }), false);
  assert.equal(isServerOn({}, {}, { enabled: true }), true);
  assert.equal(isServerOn({}, shipped, {}), true);
  assert.equal(isServerOn({}, {}, {}), false);
});
