import assert from "node:assert/strict";
import { test } from "node:test";
import { accept } from "./answer-checks.ts";
import { fix, type RunModel, timedOut } from "./fix.ts";

test("an answer reaches the field only as the same text in better words", () => {
  const hundred = "a".repeat(100);
  const cases: [draft: string, answer: unknown, text: string | null][] = [
    ["i am here", "I am here.", "I am here."],
    ["i am here", " <draft>\nI am here.\n</draft>\n", "I am here."],
    ["i am here", "```text\nI am here.\n```", "I am here."],
    ["i am here", "“I am here.”", "I am here."],
    ['"i am here"', '"I am here."', '"I am here."'],
    ["i am here", undefined, null],
    ["i am here", "``````", null],
    // Longer or shorter than any correction: a reply, or another text.
    [hundred, "b".repeat(200), "b".repeat(200)],
    [hundred, "b".repeat(201), null],
    [hundred, "b".repeat(30), "b".repeat(30)],
    [hundred, "b".repeat(29), null],
    // Numbers.
    ["pay 1500 on the 3rd", "Pay 1,500 on the 3rd.", null],
    ["pay 1500 on the 3rd", "Pay ١٥٠٠ on the ۳rd.", "Pay ١٥٠٠ on the ۳rd."],
    ["at 5 or 6", "At 6 or 5.", null],
    // Links.
    ["see https://example.com/a now", "See https://example.com/a now.", "See https://example.com/a now."],
    ["see https://example.com/a", "See https://example.com/a.", null],
    ["see (www.example.com)", "See www.example.com", null],
    ["write to omar@example.com", "Write to Omar@example.com", null],
    ["thanks @omar", "Thanks, @omar.", "Thanks, @omar."],
    [
      "```\nteh a\n```\nor\n```\nteh b\n```",
      "```\nthe a\n```\nor\n```\nthe b\n```",
      "```\nthe a\n```\nor\n```\nthe b\n```",
    ],
  ];
  for (const [draft, answer, text] of cases)
    assert.equal(accept(draft, answer), text, `${draft} → ${answer}`);
});

test("a draft of thousands of signs is checked at once", () => {
  const signs = "@".repeat(6000);
  const startedAt = performance.now();
  assert.equal(accept(signs, signs), signs);
  assert.ok(performance.now() - startedAt < 1000);
});

test("a rewrite tells how it ended, and which engine answered", async () => {
  const clock = { now: () => 0 };
  const fails =
    (error: unknown): RunModel =>
    async () => {
      throw error;
    };
  const meta = { engine: "codex", model: "m", cut: false };
  const cases: [draft: string, run: RunModel, ends: unknown][] = [
    [" a ", fails("never asked"), { ok: false, why: "empty", meta: {} }],
    ["a".repeat(6001), fails("never asked"), { ok: false, why: "too_long", meta: {} }],
    ["hi", fails({ why: "no_key", meta }), { ok: false, why: "no_key", meta: { ...meta, ms: 0 } }],
    ["hi", fails({ why: "limit" }), { ok: false, why: "limit", meta: { ms: 0 } }],
    ["hi", fails(timedOut()), { ok: false, why: "timeout", meta: { ms: 0 } }],
    ["hi", fails(undefined), { ok: false, why: "model", meta: { ms: 0 } }],
    ["hi 5", async () => "Hi 6", { ok: false, why: "rejected", meta: { ms: 0 } }],
    [" Hi. ", async () => "Hi.", { ok: true, text: " Hi. ", same: true, meta: { ms: 0 } }],
    [
      "a".repeat(6000),
      async (text) => ({ text: `${text}.`, ...meta }),
      { ok: true, text: `${"a".repeat(6000)}.`, same: false, meta: { ...meta, ms: 0 } },
    ],
  ];
  for (const [draft, run, ends] of cases) assert.deepEqual(await fix(draft, run, {}, clock), ends);
});
