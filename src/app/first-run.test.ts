import assert from "node:assert/strict";
import { test } from "node:test";
import { createFirstRun } from "./first-run.ts";

/** An installation over several runs, with all that it reported. */
function installation() {
  const flags = new Set<string>();
  const sent: unknown[][] = [];
  const run = () =>
    createFirstRun({
      store: { get: (key) => flags.has(key), set: (key) => flags.add(key) },
      emit: (event, fields) => sent.push([event, ...Object.values(fields)]),
    });
  return { run, sent };
}

test("Home is reported once a run, when its list has loaded", () => {
  const { run, sent } = installation();
  const first = run();
  first.homeShown({ guest: true });
  first.homeShown({ meetings: 3, guest: true });
  first.homeShown({ meetings: 120, guest: true });
  first.startPressed({ via: "tray", guest: true });
  run().homeShown({ meetings: 120 });
  assert.deepEqual(sent, [
    ["app.home_shown", 3, true, true],
    ["app.first_start", "tray", true, 50],
    ["app.home_shown", 50, false, false],
  ]);
});

test("the first start is the person's own, once for each installation", () => {
  const { run, sent } = installation();
  const first = run();
  first.startPressed({ via: "calls", auto: true });
  first.startPressed({ via: "App Window 2" });
  first.startPressed({ via: "tray" });
  run().startPressed({ via: "tray" });
  assert.deepEqual(sent, [["app.first_start", "unknown", false, -1]]);
});

test("a store or a report that fails costs the caller nothing", () => {
  const fail = () => {
    throw new Error("disk full");
  };
  const firstRun = createFirstRun({ store: { get: fail, set: fail }, emit: fail });
  assert.deepEqual(firstRun.homeShown({ meetings: 0 }), { meetings: 0, guest: false, first: true });
});
