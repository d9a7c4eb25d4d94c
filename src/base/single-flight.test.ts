import assert from "node:assert/strict";
import { test } from "node:test";
import { singleFlight } from "./single-flight.ts";
import { settle } from "./testing/moved-clock.ts";

test("a second press during a start is refused once the first has settled, and the gate is free again", async () => {
  const settleRun: ((value: { ok: boolean } | Error) => void)[] = [];
  const start = singleFlight(
    (_route: string) =>
      new Promise<{ ok: boolean }>((resolve, reject) => {
        settleRun.push((value) => (value instanceof Error ? reject(value) : resolve(value)));
      }),
  );

  const first = start("tray");
  const second = start("window");
  await settle();
  assert.equal(settleRun.length, 1);
  settleRun[0]!({ ok: true });
  assert.deepEqual(await first, { ok: true });
  assert.equal(await second, undefined);

  const failing = start("tray");
  const waiting = start("window");
  await settle();
  settleRun[1]!(new Error("no microphone"));
  await assert.rejects(failing, /no microphone/);
  assert.equal(await waiting, undefined);

  void start("tray");
  await settle();
  assert.equal(settleRun.length, 3);
});
