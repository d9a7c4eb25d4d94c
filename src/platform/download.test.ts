/*
 * Runs the downloader against two scripted hosts, "maker" and then "hub", with real files in a
 * temporary folder and a clock that is moved by hand. `model` prepares one file and its
 * downloader; `behave` queues what a host does with its next requests, and a host without a script
 * serves the file. Tests then call `ensure` and compare its result, the requests made, the events
 * logged and what lies on the disk. Because behaviours are used up in order, repeated `ensure`
 * calls play out successive attempts at the same download.
 */
import assert from "node:assert/strict";
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { join } from "node:path";
import { type TestContext, test } from "node:test";
import { minutes, movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { createAssets } from "./download.ts";
import { configured, HARD_MAX, maxBytes, platformKey, urlsOf } from "./speech-package.ts";
import {
  type Behaviour,
  downloadHosts,
  entryFor,
  honest,
  manifestOf,
  oneByteWrong,
  stopsAt,
} from "./testing/download-hosts.ts";

const NAME = "model.bin";

/** One model to download, and what became of it. */
async function model(t: TestContext, { held = 0, size = 300_000 } = {}) {
  // Random content makes a repeated, lost or misplaced piece change the digest, which uniform
  // bytes could hide.
  const bytes = randomBytes(size);
  const hosts = await downloadHosts(t, { [NAME]: bytes });
  const engineDir = join(tempFolder(t), "engine");
  const file = join(engineDir, NAME);
  const part = `${file}.part`;
  mkdirSync(engineDir);
  // The held bytes are a true beginning of the file, as an interrupted run leaves them; `held`
  // equal to `size` gives a part that is whole but unchecked.
  if (held > 0) writeFileSync(part, bytes.subarray(0, held));
  const clock = movedClock();
  const events: string[] = [];
  const entry = entryFor(NAME, bytes);
  const assets = createAssets({
    engineDir,
    manifest: manifestOf({ model: entry }),
    system: "linux",
    arch: "x64",
    fetch: hosts.fetch,
    // Values are joined in the order the fields were written, so `{ kind, from, why }` reads
    // "assets.fallback model 0 http 503".
    log: (event, fields) => events.push(`${event} ${Object.values(fields!).join(" ")}`),
    clock,
  });
  // Zero means either no part or an empty one.
  const heldNow = () => (existsSync(part) ? statSync(part).size : 0);
  const isWhole = () => existsSync(file) && readFileSync(file).equals(bytes);
  return { ...hosts, assets, engineDir, bytes, file, part, entry, clock, events, heldNow, isWhole };
}

const answers =
  (status: number): Behaviour =>
  (_bytes, _request, response) =>
    void response.writeHead(status).end("no");
/**
 * Status 200 even when a range was asked for: the downloader must then start from zero and
 * overwrite its part, or the file would hold its beginning twice.
 */
const whole: Behaviour = (bytes, _request, response) => void response.writeHead(200).end(bytes);
/**
 * The cap is the size in the manifest, so a single extra byte is enough to be refused.
 */
const oneByteMore: Behaviour = (bytes, _request, response) =>
  void response.writeHead(200).end(Buffer.concat([bytes, Buffer.from("x")]));

test("whatever the first host does, the file arrives whole or is not there", async (t) => {
  // `asked` holds the expected requests in order, with a range only where bytes were held. A case
  // without `events` also proves that nothing was logged. A 416 repeats the request to the same
  // host from zero, while a 503 moves on to the next host with the part intact.
  const cases: {
    name: string;
    held?: number;
    maker: Behaviour[];
    asked: string[];
    events?: string[];
  }[] = [
    {
      name: "the rest of a part is asked for and appended",
      held: 1000,
      maker: [honest],
      asked: ["maker bytes=1000-"],
    },
    {
      name: "a host that ignores the range sends the file from zero",
      held: 1000,
      maker: [whole],
      asked: ["maker bytes=1000-"],
    },
    {
      name: "a part that no host can go on from is dropped",
      held: 1000,
      maker: [answers(416), honest],
      asked: ["maker bytes=1000-", "maker"],
    },
    {
      name: "a host that is down leaves the part to the next one",
      held: 1000,
      maker: [answers(503)],
      asked: ["maker bytes=1000-", "hub bytes=1000-"],
      events: ["assets.fallback model 0 http 503"],
    },
    {
      name: "more bytes than the file has",
      maker: [oneByteMore],
      asked: ["maker", "hub"],
      events: ["assets.too_large model 300000", "assets.fallback model 0 too large"],
    },
    {
      name: "a wrong byte",
      maker: [oneByteWrong],
      asked: ["maker", "hub"],
      events: ["assets.hash_mismatch model", "assets.fallback model 0 hash mismatch"],
    },
    {
      name: "the application ended while the whole part was checked",
      held: 300_000,
      maker: [answers(500)],
      asked: [],
    },
  ];
  for (const { name, held = 0, maker, asked, events = [] } of cases)
    await t.test(name, async (t) => {
      const m = await model(t, { held });
      m.behave("maker", ...maker);
      // A part that was already whole also counts as "downloaded", although no host was asked:
      // `accept` gives the same result on both ways in.
      assert.equal((await m.assets.ensure("model")).state, "downloaded");
      assert.ok(m.isWhole());
      assert.equal(m.heldNow(), 0);
      // "maker model.bin bytes=1000-" is shortened to "maker bytes=1000-" to match the table.
      assert.deepEqual(
        m.asked.map((line) => line.replace(` ${NAME}`, "")),
        asked,
      );
      assert.deepEqual(m.events, events);
      // This second call must come after the checks of requests and events, which describe the
      // first one alone.
      assert.equal((await m.assets.ensure("model")).state, "present");
    });
});

test("a connection that breaks off or stalls keeps its bytes, and the next attempt goes on from there", async (t) => {
  const m = await model(t);
  // Offsets count from the start of the file: the second attempt goes on from the kept bytes and
  // stalls at 200,000.
  m.behave("maker", stopsAt(100_000, "hangs up"), stopsAt(200_000, "stalls"), honest);
  const progress: number[] = [];
  const onProgress = ({ bytes }: { bytes: number }) => progress.push(bytes);
  // An interruption ends `ensure` at once instead of trying the next host, so "hub" does not
  // appear among the requests below.
  const interrupted = { ok: false, state: "interrupted", kind: "model", resumable: true };

  assert.deepEqual(await m.assets.ensure("model", { onProgress }), interrupted);
  const kept = m.heldNow();
  // Bytes on their way when the connection drops may be lost, so the exact count is unknown; the
  // next request must start from whatever was kept.
  assert.ok(kept > 0 && kept <= 100_000);

  const stalled = m.assets.ensure("model", { onProgress });
  // Moving the clock before these bytes are on the disk would abort the transfer early and leave a
  // smaller part.
  await until(() => m.heldNow() === 200_000, "the bytes before the stall");
  // One minute is exactly the idle limit, counted anew from the last chunk.
  await m.clock.advance(minutes(1));
  assert.deepEqual(await stalled, interrupted);
  assert.equal(m.heldNow(), 200_000);

  assert.equal((await m.assets.ensure("model", { onProgress })).state, "downloaded");
  assert.ok(m.isWhole());
  assert.deepEqual(m.asked, [`maker ${NAME}`, `maker ${NAME} bytes=${kept}-`, `maker ${NAME} bytes=200000-`]);
  // One list collects all three attempts, so a count that restarted at zero after an interruption
  // would break the order. `toSorted` makes a copy; sorting in place would compare the list with
  // itself.
  assert.deepEqual(
    progress,
    progress.toSorted((a, b) => a - b),
  );
  assert.equal(progress.at(-1), m.bytes.length);
});

test("a download that a proxy has ended goes on; a page that came in the file's place is thrown away", async (t) => {
  const m = await model(t);
  // Five bytes announced and five received is a complete answer, only of another file. It
  // therefore goes on to the digest check and fails there, instead of being kept as an interrupted
  // download.
  const loginPage: Behaviour = (_bytes, _request, response) =>
    void response.writeHead(200, { "content-length": 5 }).end("hello");
  // The length speaks of this piece alone; the total after the slash, 300000, shows that more is
  // to come. The part is kept at 200,000 bytes and the third attempt asks from there.
  const onePart: Behaviour = (bytes, _request, response) => {
    const headers = { "content-length": 100_000, "content-range": "bytes 100000-199999/300000" };
    response.writeHead(206, headers).end(bytes.subarray(100_000, 200_000));
  };
  m.behave("maker", stopsAt(100_000, "ends"), onePart, honest);
  assert.equal((await m.assets.ensure("model")).state, "interrupted");
  assert.equal((await m.assets.ensure("model")).state, "interrupted");
  assert.equal((await m.assets.ensure("model")).state, "downloaded");
  assert.deepEqual(
    m.asked,
    ["", " bytes=100000-", " bytes=200000-"].map((range) => `maker ${NAME}${range}`),
  );

  const other = await model(t);
  other.behave("maker", loginPage);
  assert.equal((await other.assets.ensure("model")).state, "downloaded");
  assert.deepEqual(other.asked, [`maker ${NAME}`, `hub ${NAME}`]);
});

test("a host that takes the request and never answers is given up for the next one", async (t) => {
  const m = await model(t);
  m.behave("maker", () => {});
  const result = m.assets.ensure("model");
  // The idle timer starts just before the request. Moving the clock earlier would find no timer to
  // fire, and the result would stay pending.
  await until(() => m.asked.length === 1, "the first request");
  // Giving up before any answer counts as "network", which passes to the next host; a stall in the
  // middle of the body would be "interrupted".
  await m.clock.advance(minutes(1));
  assert.equal((await result).state, "downloaded");
  assert.deepEqual(m.asked, [`maker ${NAME}`, `hub ${NAME}`]);
});

test("all bytes are on the disk before the final name appears", async (t) => {
  // Both ways to the final name are covered: a fresh download, and a whole part left by an earlier
  // run.
  for (const held of [0, 300_000]) {
    const m = await model(t, { held });
    // Node doesn't export the class of its file handles as a value, so a handle is opened just to
    // reach the prototype that they share.
    const handle = await open(m.engineDir);
    const flushed: unknown[] = [];
    // Each flush records how much the part holds and whether the final name exists at that moment.
    const disk = t.mock.method(Object.getPrototypeOf(handle), "sync", async () => {
      flushed.push([m.heldNow(), existsSync(m.file)]);
    });
    await handle.close();
    await m.assets.ensure("model");
    // Restored within the loop so that the second round replaces the real method again.
    disk.mock.restore();
    assert.ok(m.isWhole());
    // One flush, with all 300,000 bytes in the part and no final name yet: renaming before
    // flushing would record something else.
    assert.deepEqual(flushed, [[300_000, false]]);
  }
});

test("a file that changed on the disk is fetched again, and no host leaves it damaged", async (t) => {
  const m = await model(t);
  writeFileSync(m.file, "not the model");
  // `status` reads the content, so a file with the right name and wrong bytes doesn't count as
  // present.
  assert.equal((await m.assets.status("model")).state, "missing");
  m.behave("maker", answers(404));
  m.behave("hub", oneByteWrong);
  // The reason reported is that of the last host, not the 404 of the first.
  assert.deepEqual(await m.assets.ensure("model"), { ok: false, state: "hash mismatch", kind: "model" });
  // The damaged file was removed before any request, and the wrong part after its check.
  assert.deepEqual([existsSync(m.file), m.heldNow()], [false, 0]);
});

test("a full disk interrupts the download", { skip: !existsSync("/dev/full") }, async (t) => {
  const m = await model(t);
  // Writes to this device fail as on a full disk. Its size reads as zero, so the download starts
  // from the beginning and fails at the first write.
  symlinkSync("/dev/full", m.part);
  assert.equal((await m.assets.ensure("model")).state, "interrupted");
  assert.equal(existsSync(m.file), false);
});

test("a file without a secure source or a whole digest is never asked for", async (t) => {
  const m = await model(t);
  const usable = m.entry;
  // Each entry spoils the usable one in its own way; `slice(1)` leaves 63 of the 64 digits of the
  // digest.
  for (const wrong of [
    { url: "http://maker/model.bin" },
    { url: "", fallbackUrls: [] },
    { sha256: usable.sha256.slice(1) },
    { sha256: "" },
  ]) {
    const manifest = manifestOf({ model: { ...usable, ...wrong } });
    // The refusal comes before the engine folder is made, so this path is not touched.
    const assets = createAssets({
      engineDir: "/nowhere",
      manifest,
      system: "linux",
      arch: "x64",
      fetch: m.fetch,
    });
    assert.equal((await assets.ensure("model")).state, "not configured");
    // The manifest has no "vad" entry at all, which is told apart from an entry that can't be
    // used.
    assert.equal((await assets.ensure("vad")).state, "unsupported");
  }
  assert.deepEqual(m.asked, []);
  assert.ok(configured({ ...usable, url: "" }), "an address that is still open is passed over");
  // Neither the scheme nor the digest depends on upper or lower case.
  assert.ok(configured({ ...usable, url: "HTTPS://maker/x", sha256: usable.sha256.toUpperCase() }));
  const [a, b] = ["https://a", "https://b"] as const;
  // Order is kept, the insecure address drops out, and the repeated one is asked once.
  assert.deepEqual(urlsOf({ ...usable, url: a, fallbackUrls: [b, "http://c", a] }), [a, b]);
  // An unknown size must lift the cap to the general maximum; taken literally, zero would refuse
  // every file.
  assert.deepEqual(
    [12, null, 0].map((size) => maxBytes({ ...usable, size })),
    [12, HARD_MAX, HARD_MAX],
  );
});

test("a processor without files of its own borrows those of its system", () => {
  // Each system offers one processor: "darwin" with "x64" has no exact key and gets
  // "darwin-arm64", "win32" matches exactly, and an unlisted system gets null.
  const manifest = { version: 3, platforms: { "darwin-arm64": {}, "win32-x64": {} } };
  const key = (system: string, arch: string) => platformKey({ manifest, system, arch });
  assert.deepEqual(
    [key("darwin", "x64"), key("win32", "x64"), key("aix", "ppc")],
    ["darwin-arm64", "win32-x64", null],
  );
});
