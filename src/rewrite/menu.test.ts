import assert from "node:assert/strict";
import { existsSync, writeFileSync } from "node:fs";
import { test } from "node:test";
import { DEFAULT_INSTRUCTION } from "./prompt.ts";
import { aWriter, type Given } from "./testing/a-writer.ts";

const TOGGLE = "Double-tap Right Shift rewrites my text";

test("the menu offers what there is on this computer", (t) => {
  const cases: [given: Given, labels: string[]][] = [
    [{ release: true }, ["Writing", `✓ ${TOGGLE}`]],
    [{ release: true, hasServer: true, cfg: { toneFix: false } }, ["Writing", TOGGLE, "Set your tone…"]],
    [{ release: true, system: "win32" }, []],
    [{ release: true, system: "win32", hasServer: true }, ["Writing", "Set your tone…"]],
    [{ release: true, system: "win32", cfg: { win: { shiftHelper: true } } }, ["Writing", `✓ ${TOGGLE}`]],
    [
      { cfg: { toneEngine: "deepseek" } },
      [
        "Writing",
        `✓ ${TOGGLE}`,
        "Edit my style…",
        "Edit the instruction…",
        "Reset the instruction to the default",
        "Engine",
        "Codex (GPT)",
        "✓ DeepSeek",
        "The model on this Mac (nothing leaves this Mac)",
        "Model: deepseek-flash (change…)",
        "Usage…",
      ],
    ],
  ];
  for (const [given, labels] of cases) assert.deepEqual(aWriter(t, given).menuLabels(), labels);
});

test("each line of the owner's menu does what it says", (t) => {
  const cfg: Given["cfg"] = {};
  const writer = aWriter(t, { cfg });
  writer.press("Double-tap");
  assert.equal(cfg?.toneFix, false);
  writer.press("Edit my style");
  writer.press("Model:");
  assert.deepEqual(writer.opened, ["writing-style.md", "writing.json"].map(writer.file));
  assert.ok(writer.opened.every(existsSync));
  writer.press("Usage");
  assert.match(writer.messages[0]!, /^No rewrites yet/);
});

test("a reset keeps the person's own instruction, also when it is pressed twice", (t) => {
  const writer = aWriter(t);
  const file = "writing-instruction.md";
  writeFileSync(writer.file(file), "Write like a pirate.");
  for (const _ of [1, 2]) {
    writer.press("Reset");
    assert.equal(writer.read(file), `${DEFAULT_INSTRUCTION}\n`);
    assert.equal(writer.read(`${file}.before-reset`), "Write like a pirate.");
  }
  assert.deepEqual(
    writer.seen.at(-1),
    `done: Instruction reset. Your old one is kept as ${file}.before-reset (5000)`,
  );
});
