import assert from "node:assert/strict";
import { test } from "node:test";
import { mergeLines } from "./merge-lines.ts";

const before = "# Plan\n\nWe go on.\n\n- [ ] Pay\n- [ ] Call\n";

test("our changes come into a person's text, and leave the lines that the person has changed", () => {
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
    [
      "a name that both have corrected, and a tick beside it",
      before.replace("Pay", "Pay Sara").replace("[ ] Call", "[x] Call"),
      before.replace("Pay", "Pay Omar"),
      before.replace("Pay", "Pay Omar").replace("[ ] Call", "[x] Call"),
    ],
    [
      "another task in the place of one that is ticked",
      before.replaceAll("[ ]", "[x]"),
      before.replace("Call", "Thank Omar for the call"),
      before.replace("[ ] Pay", "[x] Pay").replace("Call", "Thank Omar for the call"),
    ],
    [
      "a heading",
      before.replace("# Plan", "# Launch"),
      before.replace("# Plan", "# Plan (with notes)"),
      before.replace("# Plan", "# Plan (with notes)"),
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
