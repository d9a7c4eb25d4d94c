import assert from "node:assert/strict";
import { test } from "node:test";
import { cadence } from "./cadence.ts";

test("a text is typed whole, in the same uneven rhythm each time, and rests after a full stop", () => {
  const text = "Open on 14 December. مستودعُ الرياض 👩‍🏭";
  const typed = cadence(text, 7);
  assert.equal(typed.map((piece) => piece.text).join(""), text);
  assert.deepEqual(cadence(text, 7), typed);
  assert.notDeepEqual(cadence(text, 8), typed);
  assert.deepEqual(cadence(text, 0), cadence(text, 1));
  assert.deepEqual(cadence("", 7), []);
  for (const [place, { text: piece, at }] of typed.slice(0, -1).entries()) {
    const rest = typed[place + 1]!.at - at;
    const [least, most] = piece.endsWith(".") ? [70, 160] : [12, 40];
    assert.ok(rest >= least && rest <= most, `${piece} ${rest}`);
  }
});
