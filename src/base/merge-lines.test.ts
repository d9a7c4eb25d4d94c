import assert from "node:assert/strict";
import { test } from "node:test";
import { mergeLines } from "./merge-lines.ts";

const before = "# Plan\n\nWe go on.\n\n- [ ] Pay\n- [ ] Call\n";

test("our changes come into a person's text, unless both have changed the same line", () => {
  const cases: [name: string, next: string, theirs: string, merged: string | undefined][] = [
    [
      "lines far apart",
      before.replace("# Plan", "# Launch").replace("[ ] Call", "[x] Call"),
      before.replace("We go on.", "We go on. Ask Omar!"),
      "# Launch\n\nWe go on. Ask Omar!\n\n- [ ] Pay\n- [x] Call\n",
    ],
    [
      "neighbours",
      before.replace("[ ] Pay", "[x] Pay"),
      before.replace("- [ ] Call", "- [ ] Call Sara\nBy noon"),
      "# Plan\n\nWe go on.\n\n- [x] Pay\n- [ ] Call Sara\nBy noon\n",
    ],
    ["both go on at the end", `${before}- [ ] Ask\n`, `${before}My note\n`, `${before}- [ ] Ask\nMy note\n`],
    [
      "lines that they took out",
      `${before}- [ ] Ask\n`,
      "# Plan\n\n- [ ] Pay\n- [ ] Call\n",
      "# Plan\n\n- [ ] Pay\n- [ ] Call\n- [ ] Ask\n",
    ],
    [
      "the same change",
      before.replace("[ ] Pay", "[x] Pay"),
      before.replace("[ ] Pay", "[x] Pay"),
      before.replace("[ ] Pay", "[x] Pay"),
    ],
    ["the same line", before.replace("Pay", "Pay Sara"), before.replace("Pay", "Pay Omar"), undefined],
    [
      "other words of neighbours and of one line",
      before.replaceAll("[ ]", "[x]"),
      before.replace("Pay", "Pay Sarah").replace("Call", "Call Omar"),
      before.replaceAll("[ ]", "[x]").replace("Pay", "Pay Sarah").replace("Call", "Call Omar"),
    ],
    [
      "a heading",
      before.replace("# Plan", "# Launch"),
      before.replace("# Plan", "# Plan (with notes)"),
      before.replace("# Plan", "# Launch (with notes)"),
    ],
    [
      "a remark on a line that now says something else",
      before.replace("Pay", "Ask Omar"),
      before.replace("Pay", "Pay (not before May!)"),
      undefined,
    ],
    [
      "a line below one that now says something else",
      before.replace("- [ ] Pay\n- [ ] Call", "- [ ] Ask Omar\n- [ ] Rest"),
      before.replace("Pay", "Pay\nNot before May!"),
      undefined,
    ],
    ["a text of their own", before.replace("Pay", "Pay Sara"), "As it should read", undefined],
    [
      "saved by another editor",
      before.replace("# Plan", "# Launch"),
      `\uFEFF${before.replaceAll("\n", "\r\n")}Mine`,
      `\uFEFF${before.replace("# Plan", "# Launch").replaceAll("\n", "\r\n")}Mine`,
    ],
  ];
  for (const [name, next, theirs, merged] of cases)
    assert.equal(mergeLines(before, next, theirs), merged, name);
});

test("a tick comes to a task that somebody has corrected, and to none of their own in its place", () => {
  const cases: [ours: string, theirs: string, isTicked: boolean][] = [
    ["Book the hall — Omar", "Book the big hall — Omar", true],
    ["Book the hall — Omar", "Book the hall — Omara, but only in May: ask for their price first", true],
    ["Pay", "Pay Sarah", true],
    ["Book the hall — Omar", "Tell Omar the hall is too small", false],
    ["Book the hall", "Ask who has the key for the hall", false],
    ["Call Omar", "Thank Omar", false],
  ];
  for (const [ours, theirs, isTicked] of cases)
    assert.equal(
      mergeLines(`# Plan\n- [ ] ${ours}\n`, `# Plan\n- [x] ${ours}\n`, `# Plan\n- [ ] ${theirs}\n`),
      `# Plan\n- [${isTicked ? "x" : " "}] ${theirs}\n`,
      theirs,
    );
});

test("any two people's changes of different lines of a long text both stand", () => {
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let round = 0; round < 300; round++) {
    // Many lines read alike, as in minutes.
    const lines = Array.from({ length: 5 + random(40) }, () => ["", "yes", "- [ ] Pay", "no"][random(4)]!);
    const [ours, theirs, both] = [[...lines], [...lines], [...lines]];
    for (let i = random(3); i < lines.length; i += 3 + random(9)) {
      const now = `changed ${i}`;
      (random(2) === 0 ? ours : theirs)[i] = now;
      both[i] = now;
    }
    assert.equal(
      mergeLines(lines.join("\n"), ours.join("\n"), theirs.join("\n")),
      both.join("\n"),
      lines.join("|"),
    );
  }
});
