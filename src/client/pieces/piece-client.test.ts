/*
 * Drives the piece client against a scripted server and a clock that moves only when a test
 * advances it. Each test lists the server's answers in order, sends pieces, and then checks both
 * the outcomes and the requests that went out, with their times in seconds. Together the tests fix
 * when a piece is tried again, when the client rests or closes for good, how requests are shared
 * and limited, and what is turned down before sending.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { movedClock, seconds } from "../../base/testing/moved-clock.ts";
import { ApiError } from "../api/api-error.ts";
import { createPieceClient, type PieceRequest } from "./piece-client.ts";

const ACK = { segment: { lines: [], lang: "ar" }, applied: true };
const refused = (status: number, details?: Record<string, unknown>) =>
  new ApiError("refused", { status, details });
const offline = new ApiError("network");

type Says = typeof ACK | Error | "nothing";

/** A client whose server says these things one after the other, the last one for ever. */
function clientOf(...says: Says[]) {
  const clock = movedClock();
  const started = clock.now();
  const requests: { seq: number; at: number; query: object; signal: AbortSignal | undefined }[] = [];
  const session = { generation: 1 };
  const client = createPieceClient({
    clock,
    api: {
      // A getter, so that a test can raise `session.generation` while pieces wait and the client
      // reads the new number.
      get generation() {
        return session.generation;
      },
      putSegmentAudio(_, seq, query, __, options) {
        requests.push({ seq, at: (clock.now() - started) / 1000, query, signal: options?.signal });
        // The last answer isn't taken off the list, so it serves however many requests follow.
        const said = says.length > 1 ? says.shift()! : says[0]!;
        // This promise doesn't settle by itself: only the client's own time limit can end such a
        // request.
        if (said === "nothing") return new Promise(() => {});
        return said instanceof Error ? Promise.reject(said) : Promise.resolve(said);
      },
    },
  });
  const piece = (seq: number, more: Partial<PieceRequest> = {}): PieceRequest => ({
    serverId: "m",
    seq,
    auto: true,
    t0: 0,
    dur: 1,
    pcm: new Uint8Array(32_000),
    ...more,
  });
  /** The outcome of one piece, in one word, with the clock running as long as it takes. */
  const send = async (seq: number, more?: Partial<PieceRequest>) => {
    // The outcome can't be awaited first, because pauses and time limits pass only while the clock
    // is advanced. Each `send` therefore also puts ten seconds between one piece and the next.
    const outcome = client.transcribe(piece(seq, more));
    await clock.advance(seconds(10));
    const ended = await outcome;
    return "ack" in ended ? "text" : ended.fallback;
  };
  return { clock, started, session, client, requests, piece, send };
}

test("a failure is tried again only where a second attempt may help", async () => {
  // The second answer is a success, so "text" after a failure proves a second attempt. A 503 or a
  // lost network is retried after half a second. A 429 is retried after the wait it asks for if
  // that is 2 seconds, but given up at once if it is 5.
  const cases: [first: Says, ends: string, requestsAt: number[]][] = [
    [refused(503), "text", [0, 0.5]],
    [offline, "text", [0, 0.5]],
    [refused(429, { retryAfterS: 2 }), "text", [0, 2]],
    [refused(429, { retryAfterS: 5 }), "rateLimited", [0]],
    ["nothing", "timeout", [0]],
    [new TypeError("a fault"), "serverError", [0]],
    [refused(505), "serverError", [0]],
    [refused(401), "auth", [0]],
    [refused(413), "tooLarge", [0]],
    [new ApiError("session_changed"), "rejected", [0]],
  ];
  for (const [first, ends, requestsAt] of cases) {
    const { send, requests } = clientOf(first, ACK);
    assert.equal(await send(1), ends);
    assert.deepEqual(
      requests.map(({ at }) => at),
      requestsAt,
      ends,
    );
    // The signal ends up aborted even for requests that were answered.
    assert.ok(requests.every(({ signal }) => signal?.aborted));
  }
});

test("some answers close the road for the whole meeting, others for a moment", async () => {
  // The second piece would get a success if it were sent, so a repeated refusal shows that the
  // road is closed. A case without a third entry expects `disabledReason()` to be undefined.
  const cases: [first: Says, then: string[], disabledReason?: string][] = [
    [refused(501), ["notConfigured", "notConfigured"], "notConfigured"],
    [refused(403), ["rejected", "rejected"], "rejected"],
    [refused(409), ["rejected", "rejected"], "rejected"],
    [refused(409, { reason: "language_locked" }), ["rejected", "text"]],
    // The meeting was not on the server yet: ten seconds later it is.
    [refused(404), ["rejected", "text"]],
  ];
  for (const [first, then, disabledReason] of cases) {
    const { client, send } = clientOf(first, ACK);
    assert.deepEqual([await send(1), await send(2)], then);
    assert.equal(client.disabledReason(), disabledReason);
  }
  // `send` would let ten seconds pass, and the client would have recovered from the 404. Asking
  // directly keeps the clock still and shows the rest.
  const { client, piece } = clientOf(refused(404), ACK);
  await client.transcribe(piece(1));
  assert.equal(client.healthy(), false);
  assert.deepEqual(await client.transcribe(piece(2)), { fallback: "unhealthy" });
});

test("after trouble the client rests, longer each time, until a piece succeeds", async () => {
  // Each failing piece uses two answers, its first attempt and its retry. Five rounds of two
  // pieces take 5 × 2 × 2 = 20 refusals, so the success falls exactly to piece 20.
  const { clock, started, client, requests, send } = clientOf(
    ...Array<Says>(20).fill(refused(503)),
    ACK,
    refused(503),
  );
  // One failed piece doesn't start a rest: the second still reaches the server. The rest is
  // measured from the last request, in steps of half a second.
  const restAfterTwo = async (seq: number) => {
    assert.deepEqual([await send(seq), await send(seq + 1)], ["serverError", "serverError"]);
    const failedAt = requests.at(-1)!.at;
    while (!client.healthy()) await clock.advance(500);
    return (clock.now() - started) / 1000 - failedAt;
  };
  const rests: number[] = [];
  for (let seq = 0; seq < 10; seq += 2) rests.push(await restAfterTwo(seq));
  assert.deepEqual(rests, [30, 60, 120, 120, 120]);
  assert.equal(await send(20), "text");
  // The success has reset the growth: the next rest is 30 seconds again, not 120.
  assert.equal(await restAfterTwo(30), 30);
});

test("a piece is sent once for all who ask, two at a time", async () => {
  const { clock, client, requests, piece } = clientOf("nothing", "nothing", ACK);
  const asked = [1, 1, 2, 3].map((seq) => client.transcribe(piece(seq)));
  // No time passes, but the requests that can start at once do. Piece 1 was asked for twice and
  // goes out once; piece 3 waits for a place.
  await clock.advance(0);
  assert.deepEqual(
    requests.map(({ seq }) => seq),
    [1, 2],
  );
  await clock.advance(seconds(8));
  const ends = await Promise.all(asked);
  assert.deepEqual(
    ends.map((end) => ("ack" in end ? "text" : end.fallback)),
    ["timeout", "timeout", "timeout", "text"],
  );
  // Strict equality on an object: the very outcome kept from before comes back, without a fourth
  // request.
  assert.equal(await client.transcribe(piece(3)), ends[3]);
  assert.equal(requests.length, 3);
  assert.deepEqual(client.stats, { requests: 3, peak: 2 });
  assert.deepEqual([1, 2, 3].map(client.hasText), [false, false, true]);
});

test("a piece that waits while somebody else signs in stays here", async () => {
  const { clock, session, client, requests, piece } = clientOf(refused(503), "nothing", ACK);
  const asked = [1, 2, 3].map((seq) => client.transcribe(piece(seq)));
  await clock.advance(0);
  // At this moment piece 1 waits for its retry, piece 2 is with the server and piece 3 has no
  // place yet. The two that wait must not go out under the new session; piece 2 simply runs into
  // its time limit.
  session.generation++;
  await clock.advance(seconds(10));
  const ends = await Promise.all(asked);
  assert.deepEqual(
    ends.map((end) => "fallback" in end && end.fallback),
    ["rejected", "timeout", "rejected"],
  );
  assert.equal(requests.length, 2);
});

test("a piece that the server would refuse is not sent", async () => {
  const { client, piece, requests } = clientOf(ACK);
  // 32,000 bytes make one second, so 31 of them exceed the limit of 30 passed below.
  const cases: [more: Partial<PieceRequest>, why: string][] = [
    [{ auto: false, lang: "fr" }, "noLanguage"],
    [{ pcm: new Uint8Array(31 * 32_000) }, "tooLarge"],
    [{ pcm: new Uint8Array(1) }, "rejected"],
  ];
  for (const [more, why] of cases) {
    const outcome = await client.transcribe(piece(1, more), { maxSeconds: 30 });
    assert.equal("fallback" in outcome && outcome.fallback, why);
  }
  assert.equal(requests.length, 0);
  // The same `seq` as the pieces turned down above: those refusals don't stick to the number.
  await client.transcribe(piece(1, { auto: false, lang: "ar", langHint: "en" }));
  // A fixed `lang` goes out without the hint. The strict comparison also wants the `elapsed` key
  // present, though undefined.
  assert.deepEqual(requests[0]!.query, { lang: "ar", t0: 0, dur: 1, elapsed: undefined });
});
