import assert from "node:assert/strict";
import { test } from "node:test";
import type { Field } from "../../dev/companion/fields.ts";
import type { Trouble } from "../../dev/companion/scripted.ts";
import { movedClock } from "../base/testing/moved-clock.ts";
import type { Api } from "../client/index.ts";
import { aWriter } from "./testing/a-writer.ts";
import { inProcessCompanion } from "./testing/in-process-companion.ts";

/** Chance that repeats itself, so that a failure does too. */
function chance(seed: number) {
  let state = seed;
  const next = () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
  return { next, below: (n: number) => Math.floor(next() * n), once: (inSo: number) => next() * inSo < 1 };
}

const letters = (n: number) => [...String(n)].map((digit) => "cdefghijkl"[Number(digit)]).join("");

test("two hundred double taps, with everything going wrong, lose no word and mix no fields", async (t) => {
  const { next, below, once } = chance(7);
  const clock = movedClock();
  const places = ["anna", "bert"].map((name) => {
    const field: Field = { value: "", selectionStart: 0, selectionEnd: 0 };
    return { name, field, typed: [] as string[] };
  });
  let here = places[0]!;
  let now: ReturnType<typeof inProcessCompanion> | undefined;
  const wait = (ms: number) => new Promise<void>((done) => clock.setTimeout(done, ms));
  const writer = aWriter(t, {
    clock,
    companion() {
      now = inProcessCompanion(clock, () => here.field);
      return now.child;
    },
    api: {
      async rewrite({ text }: { text: string }) {
        await wait(next() ** 3 * 9000);
        return { ok: true, text: text.endsWith(".") ? text.slice(0, -1) : `${text.trim()}.` };
      },
      putWriting: async () => ({}),
    } as unknown as Api,
  });
  writer.start();

  let count = 0;
  function type(): void {
    const { field, typed, name } = here;
    if (field.value.length > 400) {
      field.value = "";
      typed.length = 0;
    }
    const word = name + letters(count++);
    typed.push(word);
    field.value += ` ${word}`;
    field.selectionStart = field.selectionEnd = field.value.length;
  }
  const trouble = (): Trouble =>
    once(3) ? { lateMs: below(7000) } : { ...(once(12) && { why: "no" }), ignores: once(8), dies: once(25) };

  for (let taps = 0; taps < 200; ) {
    if (once(3)) here = places[below(2)]!;
    if (once(2)) type();
    if (once(6)) here.field.selectionStart = below(here.field.value.length);
    if (once(40)) now?.die();
    now?.misbehave({ read: trouble(), write: trouble() });
    if (once(2)) {
      now?.doubleTap();
      taps++;
    }
    await clock.advance(below(once(4) ? 6000 : 400));
    for (const { name, field, typed } of places) {
      const words = field.value.match(/[a-z]+/g) ?? [];
      assert.deepEqual(words, typed, `${name} after ${taps} double taps`);
    }
  }
  // All that can happen to a rewrite did happen.
  const ends = new Set(writer.runs().map(({ outcome, why }) => [outcome, why].filter(Boolean).join(" ")));
  for (const end of ["replaced", "skipped timeout", "write_failed changed", "write_failed timeout"])
    assert.ok(ends.has(end), `${end} is not among: ${[...ends].join(", ")}`);
});
