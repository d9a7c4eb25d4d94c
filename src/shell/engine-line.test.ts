import assert from "node:assert/strict";
import { test } from "node:test";
import type { EngineStatus } from "../platform/index.ts";
import { createEngineLine } from "./engine-line.ts";

test("the tray follows a download in steps, and shows at once what stands in its way", () => {
  const rebuilt: string[] = [];
  let now = "";
  const changed = createEngineLine({ rebuildTray: () => rebuilt.push(now), refreshWindow() {} });
  for (const [state, pct] of [
    ["downloading", 0],
    ["downloading", 3],
    ["downloading", 5],
    ["downloading", 7],
    ["no-space", 7],
    ["no-space", 7],
    ["downloading", 10],
    ["no-space", 10],
    ["retrying", 10],
    ["downloading", 11],
    ["ready", 100],
  ] as const) {
    now = `${state} ${pct}`;
    changed({ state, pct, text: "" } as EngineStatus);
  }
  assert.deepEqual(rebuilt, [
    "downloading 0",
    "downloading 5",
    "no-space 7",
    "downloading 10",
    "no-space 10",
    "retrying 10",
    "downloading 11",
    "ready 100",
  ]);
});
