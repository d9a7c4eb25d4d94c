/*
 * Runs the engine through downloads, failures, restarts and repairs against loopback hosts, with
 * real files in a temporary folder and a clock that the tests move by hand. Most tests begin with
 * `freshComputer`, which wires one engine to two hosts, "maker" and "hub", and records its
 * statuses in `seen`. A test sets how the hosts behave, calls `start`, then compares the outcome,
 * the last status, the files on disk and the requests in `asked`. Retry pauses pass on the moved
 * clock, while network and disk work runs in real time and has to be awaited.
 */
import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type TestContext, test } from "node:test";
import { pathToFileURL } from "node:url";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { tr } from "../words/arabic.ts";
import { BROKEN_TEXT, unreadText, WAIT_TEXT } from "../words/missing-transcript.ts";
import { createEngine } from "./engine.ts";
import type { EngineStatus } from "./engine-status.ts";
import { startFailure, TEXT } from "./engine-text.ts";
import { defaultManifest } from "./speech-package.ts";
import {
  type Behaviour,
  downloadHosts,
  entryFor,
  honest,
  manifestOf,
  oneByteWrong,
  stopsAt,
} from "./testing/download-hosts.ts";

const MODEL = "speech.bin";
const VAD = "voice.bin";

/** A fresh computer: the engine program ships with the app, both models are still to be fetched. */
async function freshComputer(t: TestContext, free: () => number | null = () => null) {
  // The sizes drive the percentages below: 401,000 bytes in total, of which the voice file is only
  // 1000.
  const files = { [MODEL]: randomBytes(400_000), [VAD]: randomBytes(1000) };
  const hosts = await downloadHosts(t, files);
  const folder = tempFolder(t);
  const engineDir = join(folder, "engine");
  // The program lies outside the engine's folder, so the engine counts it as something no download
  // can bring.
  const bin = join(folder, "whisper-server");
  writeFileSync(bin, "");
  // `whisper` hands out this same object at each call, so a test that changes a path here changes
  // what the engine sees.
  const paths = { bin, model: join(engineDir, MODEL), vad: join(engineDir, VAD) };
  const manifest = manifestOf({ model: entryFor(MODEL, files[MODEL]!), vad: entryFor(VAD, files[VAD]!) });
  const clock = movedClock();
  const seen: EngineStatus[] = [];
  const events: string[] = [];
  const engine = createEngine({
    platform: { id: "linux", whisper: () => paths, engineDir: () => engineDir },
    manifest,
    arch: "x64",
    fetch: hosts.fetch,
    clock,
    diskFree: free,
    log: (event) => events.push(event),
    onChange: (status) => seen.push(status),
  });
  // Without this a scheduled attempt or a running pass could go on after its test has ended.
  t.after(() => engine.stop());
  // Neighbouring repeats are folded, so the number of progress reports, which depends on timing,
  // doesn't matter.
  const states = () => seen.map(({ state }) => state).filter((state, i, all) => state !== all[i - 1]);
  return { ...hosts, engine, engineDir, paths, manifest, files, clock, seen, events, states };
}

const down: Behaviour = (_bytes, _request, response) => void response.writeHead(503).end();

test("a fresh computer fetches both models, and who waits hears of it once", async (t) => {
  const c = await freshComputer(t);
  let woken = 0;
  // Registered before the model exists, so both callbacks wait. The first one throws, and the
  // second must still run.
  c.engine.whenReady(() => {
    throw new Error("one that fails doesn't stop the next");
  });
  c.engine.whenReady(() => woken++);
  assert.equal(await c.engine.start(), "ready");
  // The second start finds nothing to fetch and ends at once. The callbacks were taken off the
  // list at the first wake, so `woken` stays 1.
  assert.equal(await c.engine.start(), "ready");
  assert.equal(woken, 1);
  assert.deepEqual(c.states(), ["checking", "downloading", "ready"]);
  const downloading = c.seen.filter(({ state }) => state === "downloading");
  // The share is capped: 401,000 of 401,000 bytes would give 100, but progress reports 99 until
  // the pass has finished.
  assert.ok(Math.max(...downloading.map(({ pct }) => pct)) === 99, "100 is for the verified file");
  assert.deepEqual(c.engine.status(), {
    state: "ready",
    pct: 100,
    bytes: 401_000,
    total: 401_000,
    text: "Speech package ready",
  });
  // The small file comes first, and the second start asked for nothing.
  assert.deepEqual(c.asked, [`maker ${VAD}`, `maker ${MODEL}`]);
});

test("a model that can't be downloaded holds back neither the other nor the meetings, and is tried again after growing pauses", async (t) => {
  const c = await freshComputer(t);
  // The voice file is refused and the speech model is served, on both hosts.
  const onlyVad: Behaviour = (bytes, request, response) =>
    (request.url!.endsWith(VAD) ? down : honest)(bytes, request, response);
  c.behave("maker", onlyVad);
  c.behave("hub", onlyVad);
  let woken = false;
  c.engine.whenReady(() => {
    woken = true;
  });
  // The outcome is "retry" because one file failed, yet the callback ran: `ready` looks at the
  // program and the speech model, not at the voice file.
  assert.equal(await c.engine.start(), "retry");
  assert.ok(woken);
  // 400,000 of 401,000 bytes is 99.75%, rounded down to 99.
  assert.equal(c.engine.status().text, "Speech package download paused at 99%. Trying again in 5 s.");

  const pauses = () => c.seen.filter(({ state }) => state === "retrying").map(({ retryIn }) => retryIn!);
  for (let tries = 1; tries < 5; tries++) {
    // Moving the clock only fires the timer. The attempt itself uses the real network, so its end
    // shows as one more "retrying" status.
    await c.clock.advance(pauses().at(-1)!);
    await until(() => pauses().length > tries, "the next attempt");
  }
  // The first attempt and the four after it each schedule a pause; from the fourth on, the last
  // step of the table repeats.
  assert.deepEqual(pauses(), [5, 30, 120, 600, 600].map(seconds));
  assert.match(c.engine.status().text, /in 10 min\.$/);

  c.behave("maker", honest);
  // A start during a pause cancels the timer and tries at once, so the clock needn't move here.
  assert.equal(await c.engine.start(), "ready");
});

test("another host serves where one is down or sends a wrong file; where both do, they are asked again later", async (t) => {
  // In the last case the pause is reported at 0%: bytes that failed verification don't count as
  // progress.
  const cases: [maker: Behaviour, hub: Behaviour, state: string, text: string][] = [
    [down, honest, "ready", "Speech package ready"],
    [oneByteWrong, honest, "ready", "Speech package ready"],
    [oneByteWrong, oneByteWrong, "retrying", "Speech package download paused at 0%. Trying again in 5 s."],
  ];
  for (const [maker, hub, state, text] of cases) {
    const c = await freshComputer(t);
    c.behave("maker", maker);
    c.behave("hub", hub);
    await c.engine.start();
    assert.deepEqual([c.engine.status().state, c.engine.status().text], [state, text]);
    // A file that failed verification must not appear under its final name, since existence alone
    // makes the engine count it as present.
    assert.equal(existsSync(c.paths.model), state === "ready");
  }
});

test("a computer without room says how much to free, and goes on by itself", async (t) => {
  let free = 1_000_000_000;
  const c = await freshComputer(t, () => free);
  // A second engine on the same empty folder, with full-size entries. The hashes belong to empty
  // buffers, which doesn't matter because the lack of room ends the pass before any request.
  const real = createEngine({
    platform: { id: "linux", whisper: () => c.paths, engineDir: () => c.engineDir },
    manifest: manifestOf({
      model: { ...entryFor(MODEL, Buffer.alloc(0)), size: 1_624_555_275 },
      vad: { ...entryFor(VAD, Buffer.alloc(0)), size: 885_098 },
    }),
    arch: "x64",
    fetch: c.fetch,
    clock: c.clock,
    diskFree: () => free,
  });
  assert.equal(await real.start(), "retry");
  const { state, need, text } = real.status();
  // 1,624,555,275 + 885,098 bytes to fetch, plus the margin of 209,715,200, makes 1,835,155,573,
  // or 1.7 GB when divided by 1024 three times.
  assert.deepEqual([state, need], ["no-space", 1_835_155_573]);
  assert.match(text, /Free up 1\.7 GB and it downloads by itself\.$/);
  // Both engines share the clock, so this one's retry would otherwise fire when the clock is moved
  // below.
  real.stop();

  // The small files need 401,000 bytes plus the margin, about 210 MB: 1000 bytes is too little,
  // 1,000,000,000 is enough.
  free = 1000;
  await c.engine.start();
  assert.equal(c.engine.status().state, "no-space");
  free = 1_000_000_000;
  await c.clock.advance(seconds(5));
  // The timer has already started an attempt. This call joins it, or finds the files in place if
  // it is over.
  assert.equal(await c.engine.start(), "ready");
});

test("an engine program that no download can bring is named, and nothing is tried again", async (t) => {
  const c = await freshComputer(t);
  rmSync(c.paths.bin);
  // Both models are fetched first; a second look then finds only the program absent, and that
  // decides the outcome.
  assert.equal(await c.engine.start(), "missing");
  assert.deepEqual(c.engine.status().missing, ["whisper-server"]);
  assert.match(c.engine.status().text, /Reinstall the app to get it back\.$/);
  const asked = c.asked.length;
  // An hour is longer than the longest pause of 10 minutes, so a scheduled attempt would have
  // shown up.
  await c.clock.advance(seconds(3600));
  assert.equal(c.asked.length, asked);
  writeFileSync(c.paths.bin, "");
  assert.equal(await c.engine.start(), "ready");
});

test("an application killed amid the download asks for the rest when it starts again", async (t) => {
  const c = await freshComputer(t);
  // One behaviour for each request in turn: the voice file whole, the model halted at 150,000
  // bytes, then the rest after the restart.
  c.behave("maker", honest, stopsAt(150_000, "stalls"), honest);
  // The application has to be a process of its own, because SIGKILL leaves it no chance to tidy
  // up. Functions can't be handed over as JSON, so it builds its own `fetch` to the loopback
  // address.
  const module = pathToFileURL(join(import.meta.dirname, "engine.ts")).href;
  const program = `const { createEngine } = await import(${JSON.stringify(module)});
    const toLoopback = (url, options) => fetch(url.replace("https://", ${JSON.stringify(c.address)}), options);
    createEngine({
      platform: { id: "linux", whisper: () => (${JSON.stringify(c.paths)}), engineDir: () => ${JSON.stringify(c.engineDir)} },
      manifest: ${JSON.stringify(c.manifest)}, arch: "x64", fetch: toLoopback,
    }).start();`;
  const app = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", program], {
    stdio: "inherit",
  });
  t.after(() => app.kill("SIGKILL"));
  const part = `${c.paths.model}.part`;
  await until(() => existsSync(part) && statSync(part).size === 150_000, "the first half");
  app.kill("SIGKILL");
  // Waiting for the exit keeps two processes from writing the same partial file.
  await once(app, "exit");

  assert.equal(await c.engine.start(), "ready");
  // The voice file was complete and isn't asked for again; the model goes on from byte 150,000.
  assert.deepEqual(c.asked, [`maker ${VAD}`, `maker ${MODEL}`, `maker ${MODEL} bytes=150000-`]);
  assert.ok(readFileSync(c.paths.model).equals(c.files[MODEL]!));
});

test("a percentage that stands still is shown about once a second", async (t) => {
  const c = await freshComputer(t);
  // Thirty pieces of 100 bytes make 3000 of 400,000, or 0.75%, so the percentage stays at 0 while
  // the clock moves 3 s.
  const drops: Behaviour = async (bytes, _request, response) => {
    response.writeHead(200, { "content-length": bytes.length });
    for (let sent = 0; sent < 3000; sent += 100) {
      response.write(bytes.subarray(sent, sent + 100));
      // A short real pause lets the piece arrive before the clock moves on.
      await new Promise((done) => setTimeout(done, 3));
      await c.clock.advance(100);
    }
    response.destroy();
  };
  mkdirSync(c.engineDir);
  // An empty file counts as present, which leaves the model as the only download.
  writeFileSync(c.paths.vad, "");
  c.behave("maker", drops);
  await c.engine.start();
  const progress = c.seen.filter(({ state }) => state === "downloading");
  // Reporting each piece could give about thirty changes; one a second leaves a handful.
  assert.ok(progress.length >= 2 && progress.length <= 6, `${progress.length} changes`);
});

test("an engine that doesn't start says why, and a damaged model is fetched anew by itself", async (t) => {
  const c = await freshComputer(t);
  await c.engine.start();
  rmSync(c.paths.vad);
  // This path is not where a download would go, so the repair must leave the file alone.
  c.paths.vad = join(c.engineDir, "chosen-by-the-owner.bin");
  writeFileSync(c.paths.vad, "another model");
  // Emptied in place, because the engine keeps pushing to this same array.
  c.seen.length = 0;
  const error = "start: exited while starting (code 3221225781)";
  writeFileSync(c.paths.model, "damaged");
  c.engine.report(error);
  c.engine.report(error);
  // The second report has the same text and is dropped. Nothing is awaited before this check, so
  // the repair can't have added a status yet.
  assert.equal(c.seen.length, 1);
  assert.equal(
    c.engine.status().text,
    BROKEN_TEXT.replace(
      "computer.",
      "computer: a file it needs is missing (a DLL; reinstalling Kavo puts it back).",
    ),
  );
  await until(() => c.engine.status().state === "ready", "the new model");
  assert.ok(readFileSync(c.paths.model).equals(c.files[MODEL]!));
  assert.ok(existsSync(c.paths.vad) && existsSync(c.paths.bin), "only what was downloaded is checked");

  writeFileSync(c.paths.model, "damaged");
  c.engine.report(error);
  // Nothing should happen, so there is no event to wait for, only a short real pause.
  await new Promise((done) => setTimeout(done, 100));
  assert.ok(existsSync(c.paths.model), "the files are read once in a run");
  // Clearing restores the status held before the report, which was "ready".
  c.engine.clear();
  assert.equal(c.engine.status().state, "ready");
});

test("each way of not starting has its own reason, and every line its Arabic", () => {
  // A Windows exit code may come signed or unsigned: -1073741515 here and 3221225781 in the test
  // above are the same 32 bits.
  const cases: [error: unknown, reason: RegExp][] = [
    ["start: exited while starting (code -1073741515)", /^a file it needs is missing/],
    ["start: exited while starting (code -1073741701)", /wrong kind of Windows/],
    ["start: exited while starting (code 3221225477)", /^it crashed while starting$/],
    ["start: exited while starting (code ENOENT)", /^the engine file is missing/],
    ["start: exited while starting (code 127)", /^the engine file is missing/],
    ["start: exited while starting (code EPERM)", /^it is not allowed to run/],
    ["start: exited while starting (code 126)", /^it is not allowed to run/],
    ["start: no answer in 90000 ms", /^it started but never answered$/],
    ["start: exited while starting (code 3)", /^it stopped while starting \(code 3\)$/],
    [undefined, /^it stopped while starting$/],
  ];
  const texts = [TEXT.checking, TEXT.ready, TEXT.missing, TEXT.downloading(37), TEXT.noSpace(2 * 1024 ** 3)];
  // Thirty seconds and two minutes take different wordings, in seconds and in minutes, and each
  // needs its translation.
  texts.push(TEXT.retrying(37, seconds(30)), TEXT.retrying(37, seconds(120)), WAIT_TEXT, BROKEN_TEXT);
  texts.push(unreadText(1), unreadText(12));
  for (const [error, reason] of cases) {
    assert.match(startFailure(error), reason);
    texts.push(TEXT.broken(startFailure(error)));
  }
  for (const text of texts) {
    // These terms may stay in Latin script. Any other Latin letter left over means that a text, or
    // the reason inside it, was not translated.
    const arabic = tr(text, "ar").replace(/DLL|Windows|64-bit|2 GB/g, "");
    assert.doesNotMatch(arabic, /[a-z]/i, `no Arabic for: ${text}`);
  }
});

test("the manifest that ships names both models and the engine for every system", () => {
  const { platforms } = defaultManifest();
  for (const [key, kinds] of Object.entries(platforms)) {
    // The key is the message, so a failure tells which system's entry differs.
    assert.deepEqual(
      [kinds.model?.file, kinds.model?.size, kinds.vad?.file, kinds.vad?.size],
      ["ggml-large-v3-turbo.bin", 1_624_555_275, "ggml-silero-v5.1.2.bin", 885_098],
      key,
    );
    assert.equal(
      kinds["whisper-server"]?.file,
      key.startsWith("win32") ? "whisper-server.exe" : "whisper-server",
    );
  }
});
