import assert from "node:assert/strict";
import { test } from "node:test";
import { applyChoice, arg, decide, fromApp, langOf, view } from "./language.ts";

const system = (preferred: unknown, locale = "en-US") => ({
  preferredLanguages: () => preferred,
  locale: () => locale,
});

test("a saved choice wins, then the system's first language, then the locale", () => {
  const cases: [saved: unknown, preferred: unknown, locale: string, ui: string][] = [
    ["en", ["ar-SA"], "ar", "en"],
    ["fr", ["ar-SA", "en-US"], "en", "ar"],
    [undefined, ["en-US", "ar-SA"], "ar", "en"],
    [undefined, ["", null, "AR"], "en", "ar"],
    [undefined, [], "ar-EG", "ar"],
    [undefined, undefined, "", "en"],
  ];
  for (const [saved, preferred, locale, ui] of cases)
    assert.equal(decide({ saved, preferred, locale }), ui, JSON.stringify([saved, preferred, locale]));
  assert.deepEqual(["ar", "ar-SA", "arn", "ar_SA", "en-AR"].map(langOf), ["ar", "ar", "en", "en", "en"]);
});

test("a system that can't tell its languages reads English", () => {
  const failing = {
    preferredLanguages: () => {
      throw new Error("no display");
    },
  };
  assert.equal(fromApp(failing, {}), "en");
  assert.equal(fromApp(failing, { uiLang: "ar" }), "ar");
});

test("a choice changes the settings only when it is another one", () => {
  const settings: { uiLang?: unknown } = {};
  const changes = (["device", "de", "ar", "ar", "device", "device", null] as const).map((choice) =>
    applyChoice(settings, choice),
  );
  assert.deepEqual(changes, [false, false, true, false, true, false, false]);
  assert.equal("uiLang" in settings, false);
  const arabic = system(["ar-SA"]);
  assert.deepEqual(view(arabic, { uiLang: "en" }), { choice: "en", device: "ar", ui: "en" });
  assert.deepEqual(view(arabic, { uiLang: "fr" }), { choice: "device", device: "ar", ui: "ar" });
  assert.equal(arg("fr"), "--quorvel-ui-lang=en");
});
