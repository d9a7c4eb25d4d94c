import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock } from "../../base/testing/moved-clock.ts";
import { MAX_QUEUE } from "./ontime-file.ts";
import { createOwedWrites, type Write } from "./owed-writes.ts";

test("a full queue that drops the change on its way loses no other with its answer", async () => {
  const change = (n: number): Write => ({ kind: "confirm", ids: ["c"], opId: `op-${n}` });
  const sent: string[] = [];
  let answer = () => {};
  const owed = createOwedWrites({
    clock: movedClock(),
    log() {},
    send({ opId }) {
      sent.push(opId);
      if (sent.length > 1) return Promise.resolve();
      return new Promise((done) => {
        answer = done;
      });
    },
    refused: () => false,
    save() {},
    settled() {},
  });
  owed.add(change(0));
  const flushed = owed.flush();
  for (let n = 1; n <= MAX_QUEUE; n++) owed.add(change(n));
  answer();
  assert.equal(await flushed, true);
  assert.deepEqual(
    sent,
    Array.from({ length: MAX_QUEUE + 1 }, (_, n) => `op-${n}`),
  );
});
