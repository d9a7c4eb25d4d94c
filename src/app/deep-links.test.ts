import assert from "node:assert/strict";
import { test } from "node:test";
import { fromArgv, openDeepLink, parse, registerScheme } from "./deep-links.ts";

test("a link opens what was shared or only the window, whatever else it carries", () => {
  const cases: [raw: unknown, kind: string | undefined][] = [
    ["quorvane://shared", "shared"],
    [" QUORVANE://Shared/x?token=1#y ", "shared"],
    ["quorvane://sara:secret@shared", "show"],
    ["quorvane://delete-account", "show"],
    ["quorvane:shared", "show"],
    ["https://shared", undefined],
    ["quorvane", undefined],
    [`quorvane://shared/${"x".repeat(2032)}`, undefined],
    [null, undefined],
  ];
  for (const [raw, kind] of cases) assert.equal(parse(raw)?.kind, kind, String(raw).slice(0, 60));
  const argv = ["app", "/a/quorvane://shared", 7, "quorvane://[", "Quorvane://shared", "quorvane://x"];
  assert.deepEqual(fromArgv(argv), { kind: "shared" });
  assert.equal(fromArgv("quorvane://shared"), null);
});

test("only a release becomes the handler of the links, and only once", () => {
  const handled: string[] = [];
  const app = {
    handlesScheme: (scheme: string) => handled.includes(scheme),
    handleScheme: (scheme: string) => handled.push(scheme) > 0,
  };
  assert.deepEqual(
    [1, "true", true, true].map((release) => registerScheme(app, release)),
    ["skipped", "skipped", "registered", "already"],
  );
  assert.deepEqual(handled, ["quorvane"]);
  assert.equal(
    registerScheme({ ...app, handlesScheme: () => false, handleScheme: () => false }, true),
    "failed",
  );
});

test("without the app window a link shows the main window", () => {
  const shown: string[] = [];
  const showMainWindow = () => shown.push("main") > 0;
  const showShared = () => {
    shown.push("shared");
    return Promise.reject(new Error("signed out"));
  };
  assert.equal(openDeepLink({ kind: "shared" }, { openHome: () => true, showShared, showMainWindow }), true);
  assert.equal(openDeepLink({ kind: "show" }, { openHome: () => true, showShared, showMainWindow }), true);
  assert.equal(openDeepLink({ kind: "shared" }, { openHome: () => false, showShared, showMainWindow }), true);
  assert.equal(openDeepLink(null, { openHome: () => true, showShared, showMainWindow }), false);
  assert.deepEqual(shown, ["shared", "main"]);
});
