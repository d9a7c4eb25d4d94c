import assert from "node:assert/strict";
import { test } from "node:test";
import { FU_PAUSED, itemText, kindLabel, kindOf, neutralNote } from "./follow-ups.ts";

test("a failure that names a model, a provider or an account is said neutrally", () => {
  assert.equal(neutralNote("The Account is out of credit"), FU_PAUSED);
  assert.equal(neutralNote("Two accounts and some modeling"), "Two accounts and some modeling");
});

test("a follow-up's kind comes from its kind, else from its label", () => {
  const kinds = [{ kind: "ask" }, { kind: "x", label: "Check" }, { kind: "constructor" }, {}].map(kindOf);
  assert.deepEqual(kinds, ["ask", "check", "better", "better"]);
  assert.equal(itemText({ text: "", q: "Who pays?" }), "Who pays?");
});

test("a known label is said in the window's language, and an unknown one stays as the server sent it", () => {
  const labels = [{ kind: "check" }, { label: "Ask" }, { kind: "ask", label: "Idea" }];
  assert.deepEqual(
    labels.map((item) => kindLabel(item, "ar")),
    ["تحقّق", "سؤال", "Idea"],
  );
});
