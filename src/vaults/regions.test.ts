import assert from "node:assert/strict";
import { test } from "node:test";
import { region, setRegion } from "./regions.ts";

test("a region is put in its place, and a lost marker costs the owner nothing", () => {
  const old = region("a", "old");
  const put = region("a", "$& and $1");
  const [start, end] = ["<!-- a:start -->", "<!-- a:end -->"];
  const mine = "## My notes\n\nCall $1 back";
  const cases: [string, text: string, expected: string][] = [
    ["in its place", `# T\n\n${old}\n\n${mine}\n`, `# T\n\n${put}\n\n${mine}\n`],
    ["none", `# T\n\n${mine}\n\n`, `# T\n\n${mine}\n\n${put}\n`],
    ["no end", `${start}\nold\n\n${mine}`, `${start}\nold\n\n${mine}\n\n${put}\n`],
    ["no start", `old\n${end}\n\n${mine}`, `old\n${end}\n\n${mine}\n\n${put}\n`],
    ["a lone start before a pair", `${start}\n\n${mine}\n${old}\n`, `${start}\n\n${mine}\n${put}\n`],
    ["the end first", `${end}\n${start}\n${mine}`, `${end}\n${start}\n${mine}\n\n${put}\n`],
    ["a marker in a sentence", region("a", `- say ${end} twice`), put],
    ["lines of Windows", `${old.replaceAll("\n", "\r\n")}\r\n\r\n${mine}`, `${put}\r\n\r\n${mine}`],
  ];
  for (const [name, text, expected] of cases) {
    assert.equal(setRegion(text, "a", "$& and $1"), expected, name);
    assert.equal(setRegion(expected, "a", "$& and $1"), expected, `${name}, again`);
  }
});
