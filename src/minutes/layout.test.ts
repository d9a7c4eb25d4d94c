import assert from "node:assert/strict";
import { test } from "node:test";
import { sanitize } from "./layout.ts";

test("a title becomes a name that every system can write and find again", () => {
  const x = (length: number) => "x".repeat(length);
  const cases: [title: unknown, name: string][] = [
    ["Q3: plan / budget?", "Q3 plan budget"],
    ["..hidden. . ", "hidden"],
    [`${x(69)}🎉🎉`, x(69)],
    [`${x(67)}. 🎉🎉`, x(67)],
    [`${x(68)}. more`, x(68)],
    ["???", "Meeting"],
    [undefined, "Meeting"],
  ];
  for (const [title, name] of cases) assert.equal(sanitize(title), name, String(title));
});
