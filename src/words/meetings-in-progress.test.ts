import assert from "node:assert/strict";
import test from "node:test";
import {
  aria,
  card,
  elapsed,
  header,
  label,
  pausedBody,
  phaseOf,
  willTakeNotes,
} from "./meetings-in-progress.ts";

test("a meeting on another device names it, in the words of its place", () => {
  assert.deepEqual(card("macos", "en"), { text: "Your Mac is taking notes", follow: "Follow" });
  assert.equal(header("macos", "en"), "Following from your Mac");
  assert.equal(header("ios", "ar"), "المتابعة من iPhone");
  assert.equal(willTakeNotes("windows"), "Your Windows PC will take notes when this call starts");
  for (const unknown of ["toString", null])
    assert.deepEqual(
      [card(unknown).text, header(unknown), willTakeNotes(unknown), pausedBody({ platform: unknown })],
      ["Taking notes", "Following", null, null],
    );
  assert.equal(willTakeNotes("ios"), null);
});

test("a meeting's row says how far the meeting is, and what a press does", () => {
  assert.equal(label({ phase: "recording", own: true }), "Recording now · this computer");
  assert.equal(label({ phase: "paused", platform: "ipados" }), "Paused · your iPad");
  assert.equal(label({ phase: "preparing", own: true }, "ar"), "جارٍ إعداد المحضر");
  assert.equal(
    aria("Prices $&", { phase: "recording", platform: "fridge" }),
    "Prices $&, Recording now. Opens the live view.",
  );
  assert.deepEqual(
    [
      phaseOf("recording", false),
      phaseOf("recording", true),
      phaseOf("summarizing", true),
      phaseOf("done", false),
    ],
    ["recording", "paused", "preparing", null],
  );
});

test("the clock counts on from the last report, but not for ever", () => {
  const at = 1_000_000;
  for (const [phase, after, seconds] of [
    ["recording", 10, 110],
    ["recording", 300, 190],
    ["recording", -5, 100],
    ["paused", 300, 100],
    ["preparing", 300, 100],
  ] as const)
    assert.equal(elapsed({ phase, elapsed: 100, at }, at + after * 1000), seconds, `${phase} ${after}`);
  assert.equal(elapsed({ phase: "recording", elapsed: 100, at: 0 }, at), 100);
});
