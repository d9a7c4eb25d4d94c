import assert from "node:assert/strict";
import { test } from "node:test";
import { createParser, type SseEvent } from "./sse-parser.ts";

function parse(...pieces: string[]): SseEvent[] {
  const events: SseEvent[] = [];
  const parser = createParser((event) => events.push(event));
  for (const piece of pieces) parser.push(piece);
  return events;
}

test("events read the same wherever the network cuts them", () => {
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
