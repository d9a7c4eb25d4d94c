/*
 * Feeds the event parser and the byte reader with input cut in awkward places, and checks that the
 * result is the same as for whole input.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { chunks } from "./read-chunks.ts";
import { createParser, type SseEvent } from "./sse-parser.ts";

function parse(...pieces: string[]): SseEvent[] {
  const events: SseEvent[] = [];
  const parser = createParser((event) => events.push(event));
  for (const piece of pieces) parser.push(piece);
  return events;
}

test("events read the same wherever the network cuts them", () => {
  // All three line ends occur here. The comment and `retry` yield nothing, id 7 lasts until the
  // bare `id` empties it, only one space after a colon is dropped, and the last event is held back
  // for want of a blank line.
  const stream =
    ': hello\r\n\r\nid: 7\nevent: live\ndata: {"a":1}\n\ndata:x\rdata:  y\r\rretry: 5\nevent: ping\r\n\r\ndata\n\nid\ndata: last\n\ndata: unfinished\n';
  const events = parse(stream);
  assert.deepEqual(events, [
    { event: "live", id: "7", data: '{"a":1}' },
    { event: "message", id: "7", data: "x\n y" },
    { event: "ping", id: "7", data: "" },
    { event: "message", id: "7", data: "" },
    { event: "message", id: "", data: "last" },
  ]);
  for (let cut = 1; cut < stream.length; cut++)
    assert.deepEqual(parse(stream.slice(0, cut), stream.slice(cut)), events, `cut at ${cut}`);
  assert.deepEqual(parse(...stream), events);
});

test("a letter that the network cuts in two stays one letter", async () => {
  const said = "قررنا الإطلاق في مارس 🚀";
  const bytes = new ReadableStream<Uint8Array>({
    start(line) {
      // Each byte is a chunk of its own, so the decoder must hold the first bytes of a letter
      // until the rest come.
      for (const byte of Buffer.from(said)) line.enqueue(Uint8Array.of(byte));
      line.close();
    },
  });
  let read = "";
  for await (const text of chunks(bytes, new AbortController().signal)) read += text;
  assert.equal(read, said);
});
