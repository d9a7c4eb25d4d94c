import assert from "node:assert/strict";
import { test } from "node:test";
import { createDetector } from "./double-tap.ts";

test("two short taps close together are a double tap, and nothing else is", () => {
  const cases: [what: string, lines: string, taps: number][] = [
    ["two taps", "sd1 su1.125 sd1.375 su1.5", 1],
    ["the longest gap", "sd0 su0.125 sd0.425 su0.5", 1],
    ["too long a gap, which begins anew", "sd1 su1.125 sd1.5 su1.625 sd1.75 su1.875", 1],
    ["a hold first", "sd1 su1.25 sd1.375 su1.5", 0],
    ["a hold second", "sd1 su1.125 sd1.25 su1.5", 0],
    ["another key between", "sd1 su1.125 x sd1.25 su1.375", 0],
    ["another key during the second", "sd1 su1.125 sd1.25 x su1.375", 0],
    ["three taps", "sd1 su1.125 sd1.25 su1.375 sd1.5 su1.625", 1],
    ["four taps", "sd1 su1.1 sd1.2 su1.3 sd1.4 su1.5 sd1.6 su1.7", 2],
    ["a late answer between", "sd1 su1.125 text sd1.25 su1.375", 1],
  ];
  for (const [what, lines, taps] of cases) {
    const feed = createDetector();
    const heard = lines.split(" ").map((line) => {
      const [, t, ts] = /^([a-z]+)(.*)$/.exec(line)!;
      return feed({ t, ...(ts && { ts: Number(ts) }) });
    });
    assert.equal(heard.filter(Boolean).length, taps, what);
  }
});
