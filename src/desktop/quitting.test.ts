/*
 * Checks how the application quits by recording each step in one list and comparing it with the
 * full order. The cases cover work that is missing, fails or never ends, and a farewell that
 * throws.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as forMs } from "node:timers/promises";
import { createQuitting } from "./quitting.ts";

/**
 * Builds a quitting whose surroundings only take notes. `works` is called when the application is
 * asked to quit, so its promises start no earlier.
 */
function quittingWith(works: () => Promise<unknown>[], farewell = () => {}) {
  const events: string[] = [];
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  const quitting = createQuitting({
    emit(event, ...args) {
      events.push(event);
      // Any event but the farewell brings a function as its first argument, through which the
      // works are handed over.
      if (event === "about to quit") farewell();
      else for (const work of works()) (args[0] as (work: Promise<unknown>) => void)(work);
    },
    windows: () => [{ destroy: () => events.push("window gone") }],
    end() {
      events.push("ended");
      end();
    },
    lastWorkMs: 60,
  });
  return { quitting, events, ended };
}

/**
 * The comparison is exact, so a second `quit` that repeated a step would fail it.
 */
const WHOLE = ["asked to quit", "about to quit", "window gone", "ended"];

test("the last work is awaited, but not for ever, and a second press changes nothing", async () => {
  // The last case ends only through the limit of 60 ms.
  const cases: [name: string, works: () => Promise<unknown>[]][] = [
    ["no work", () => []],
    ["work that fails", () => [Promise.reject(new Error("no network")), forMs(10)]],
    ["work without end", () => [new Promise(() => {})]],
  ];
  for (const [name, works] of cases) {
    const { quitting, events, ended } = quittingWith(works);
    quitting.quit();
    quitting.quit();
    assert.equal(quitting.hasBegun(), true);
    await ended;
    assert.deepEqual(events, WHOLE, name);
  }
});

test("the application ends, with all its windows, though its farewell throws", () => {
  const { quitting, events } = quittingWith(
    () => [],
    () => {
      throw new Error("the disk is full");
    },
  );
  // Without work, `quit` leaves within the same call, so the error reaches the caller and the list
  // is complete without waiting.
  assert.throws(quitting.quit, /disk is full/);
  assert.deepEqual(events, WHOLE);
});
