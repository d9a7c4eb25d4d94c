import assert from "node:assert/strict";
import { test } from "node:test";
import { readBody } from "./read-body.ts";

test("a long body leaves little of itself in memory on its way through", async () => {
  const SIZE = 64 * 1024;
  let left = 1000;
  const body = new ReadableStream<Uint8Array>({
    pull: (line) => (left-- > 0 ? line.enqueue(new Uint8Array(SIZE)) : line.close()),
  });
  const atRest = process.memoryUsage().arrayBuffers;
  let peak = 0;
  const take = () => (peak = Math.max(peak, process.memoryUsage().arrayBuffers - atRest));
  assert.equal(await readBody(body, 1000 * SIZE, take), true);
  assert.ok(peak < 16 * 1024 * 1024, `${peak} bytes of it lay there at once`);
});
