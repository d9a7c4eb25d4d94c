import assert from "node:assert/strict";
import nodeFs, {
  appendFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { adtsFrame, adtsHeader, scan, setLength, silentFrame } from "./adts-stream.ts";
import { m4aInfo, sha256Of, toM4a } from "./m4a-file.ts";
import { aacFrames, decodedSamples } from "./testing/aac-frames.ts";

const frames = (rate: number, count: number) => Buffer.concat(Array(count).fill(silentFrame(rate)));

test("a frame carries its rate and length; what ADTS can't say is refused", () => {
  assert.equal(silentFrame(48_000).toString("hex"), "fff14c40017ffc01402007");
  assert.equal(silentFrame(16_000).toString("hex"), "fff16040017ffc01402007");
  assert.throws(() => adtsHeader(47_999, 4), /adts/);
  assert.throws(() => adtsHeader(48_000, 8185), /adts/);
});

test("a stream is read up to its first bad place", (t) => {
  const file = join(tempFolder(t), "recording.aac");
  const withCrc = Buffer.from(silentFrame(48_000)).fill(0xf0, 1, 2);
  const stereo = Buffer.from(silentFrame(48_000)).fill(0x80, 3, 4);
  const tails: [name: string, tail: Buffer][] = [
    ["nothing", Buffer.alloc(0)],
    ["half a frame", silentFrame(48_000).subarray(0, 9)],
    ["half a header", silentFrame(48_000).subarray(0, 3)],
    ["another rate", frames(16_000, 3)],
    ["a CRC", withCrc],
    ["two channels", stereo],
    ["other bytes", Buffer.from("something else entirely")],
  ];
  for (const [name, tail] of tails) {
    writeFileSync(file, Buffer.concat([frames(48_000, 5), tail]));
    assert.deepEqual(scan(file), { rate: 48_000, frames: 5, bytes: 55, seconds: (5 * 1024) / 48_000 }, name);
  }
  assert.deepEqual(scan(`${file}.gone`), { rate: 0, frames: 0, bytes: 0, seconds: 0 });
});

test("large frames are found across the edges of the read buffer", (t) => {
  const file = join(tempFolder(t), "recording.aac");
  writeFileSync(file, Buffer.concat(Array(400).fill(adtsFrame(48_000, Buffer.alloc(8000, 7)))));
  assert.equal(scan(file).frames, 400);
});

test("a stream is padded or cut to an exact length", (t) => {
  const folder = tempFolder(t);
  const file = join(folder, "recording.aac");
  const result = (count: number, padded: number, cut: number) => ({
    rate: 48_000,
    frames: count,
    seconds: (count * 1024) / 48_000,
    padded,
    cut,
  });
  assert.equal(setLength(file, 10).frames, 0, "no rate: nothing to do");
  assert.equal(existsSync(file), false);

  assert.deepEqual(setLength(file, 1, { rate: 48_000 }), result(47, 47, 0));
  assert.equal(statSync(file).mode & 0o777, 0o600);
  appendFileSync(file, silentFrame(48_000).subarray(0, 8));
  assert.deepEqual(setLength(file, 600, { rate: 16_000 }), result(28_125, 28_078, 0), "the file's own rate");
  assert.equal(scan(file).frames, 28_125, "the cut-off frame is gone");
  assert.deepEqual(setLength(file, 2), result(94, 0, 28_031));
  assert.deepEqual(setLength(file, 60, { maxPadSeconds: 1 }), result(141, 47, 0));
  assert.deepEqual(setLength(file, Number.NaN), result(0, 0, 141));
  assert.equal(statSync(file).size, 0);
});

test("an M4A file plays for exactly its frames, whatever their number", (t) => {
  const folder = tempFolder(t);
  const [stream, target] = [join(folder, "recording.aac"), join(folder, "recording.m4a")];
  const sound = aacFrames(3);
  writeFileSync(`${target}.part`, "left from an earlier failure");
  for (const count of [1, 49, 50, 120]) {
    writeFileSync(stream, Buffer.concat(sound.slice(0, count)));
    const seconds = (count * 1024) / 48_000;
    const made = toM4a(stream, target);
    assert.deepEqual(made, {
      ok: true,
      bytes: statSync(target).size,
      seconds,
      frames: count,
      rate: 48_000,
      sha256: sha256Of(target),
    });
    assert.equal(decodedSamples(target), count * 1024);
    assert.deepEqual(m4aInfo(target), { rate: 48_000, seconds });
  }
  assert.deepEqual(readdirSync(folder).sort(), ["recording.aac", "recording.m4a"]);
});

test("a conversion that fails leaves the earlier file and nothing half-written", (t) => {
  const folder = tempFolder(t);
  const [stream, target] = [join(folder, "recording.aac"), join(folder, "recording.m4a")];
  writeFileSync(target, "earlier");
  writeFileSync(stream, "no frame at all");
  assert.deepEqual(toM4a(stream, target), { ok: false, code: "empty" });
  writeFileSync(stream, frames(48_000, 100));
  const fullDisk = {
    ...nodeFs,
    writeSync: () => {
      throw new Error("ENOSPC");
    },
  };
  assert.deepEqual(toM4a(stream, target, { fs: fullDisk }), { ok: false, code: "write" });
  assert.deepEqual(readdirSync(folder).sort(), ["recording.aac", "recording.m4a"]);
  assert.equal(readFileSync(target, "utf8"), "earlier");
  assert.equal(m4aInfo(target), undefined);
});
