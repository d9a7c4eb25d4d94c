import { RATES } from "./adts-header.ts";
import { FRAME } from "./adts-stream.ts";

/**
 * An M4A file is a row of boxes. These functions make those around the sound, so that any player can open a meeting's whole
 * recording.
 */

/** Frames in one chunk of the table of places. */
const PER_CHUNK = 50;

export const ftyp = (): Buffer => box("ftyp", text("M4A "), u32(0), text("M4A mp42isom"));

/** The head of the box that holds the sound; the payloads follow it. */
export const mdatHead = (payloadBytes: number): Buffer =>
  Buffer.concat([u32(payloadBytes + 8), text("mdat")]);

/** The table of contents. Its length does not depend on `dataAt`, the place where the first payload lies. */
export function moov(sizes: readonly number[], rate: number, dataAt: number): Buffer {
  const duration = sizes.length * FRAME;
  const movie = [u32(0, 0, rate, duration, 0x10000), u16(0x100), zeros(10), unityMatrix(), zeros(24), u32(2)];
  const track = [u32(0, 0, 1, 0, duration), zeros(8), u16(0, 0, 0x100, 0), unityMatrix(), u32(0, 0)];
  const enabledInMovieAndPreview = 7;
  const undefinedLanguage = 0x55c4;
  const inThisFile = fullBox("url ", 1);
  return box(
    "moov",
    fullBox("mvhd", 0, ...movie),
    box(
      "trak",
      fullBox("tkhd", enabledInMovieAndPreview, ...track),
      box(
        "mdia",
        fullBox("mdhd", 0, u32(0, 0, rate, duration), u16(undefinedLanguage, 0)),
        fullBox("hdlr", 0, u32(0), text("soun"), zeros(12), text("SoundHandler\0")),
        box(
          "minf",
          fullBox("smhd", 0, u16(0, 0)),
          box("dinf", fullBox("dref", 0, u32(1), inThisFile)),
          sampleTables(sizes, rate, dataAt),
        ),
      ),
    ),
  );
}

function sampleTables(sizes: readonly number[], rate: number, dataAt: number): Buffer {
  const frames = sizes.length;
  const rest = frames % PER_CHUNK;
  const places: number[] = [];
  const perChunk: [firstChunk: number, frames: number, description: number][] = [];
  let payloadBytes = 0;
  sizes.forEach((size, i) => {
    if (i % PER_CHUNK === 0) places.push(dataAt + payloadBytes);
    payloadBytes += size;
  });
  if (frames >= PER_CHUNK) perChunk.push([1, PER_CHUNK, 1]);
  if (rest > 0) perChunk.push([places.length, rest, 1]);
  const bitRate = frames ? Math.round((payloadBytes * 8 * rate) / (frames * FRAME)) : 0;
  return box(
    "stbl",
    fullBox("stsd", 0, u32(1), soundDescription(rate, bitRate)),
    fullBox("stts", 0, frames ? u32(1, frames, FRAME) : u32(0)),
    fullBox("stsc", 0, u32(perChunk.length, ...perChunk.flat())),
    fullBox("stsz", 0, u32(0, frames), list(sizes)),
    fullBox("stco", 0, u32(places.length), list(places)),
  );
}

function soundDescription(rate: number, bitRate: number): Buffer {
  const [channels, sampleBits, dataReference] = [1, 16, 1];
  const fixedPointRate = (rate * 0x10000) % 2 ** 32;
  return box(
    "mp4a",
    zeros(6),
    u16(dataReference),
    zeros(8),
    u16(channels, sampleBits),
    zeros(4),
    u32(fixedPointRate),
    fullBox("esds", 0, elementaryStream(rate, bitRate)),
  );
}

/** Tells a player how to decode the payloads: the ADTS headers that said so are gone. */
function elementaryStream(rate: number, bitRate: number): Buffer {
  const aacLowComplexity = 2;
  const mono = 1;
  const config = u16((aacLowComplexity << 11) | (RATES.indexOf(rate) << 7) | (mono << 3));
  const [mpeg4Audio, audioStream, bufferSize] = [0x40, 0x15, zeros(3)];
  const decoder = descriptor(
    4,
    Buffer.from([mpeg4Audio, audioStream]),
    bufferSize,
    u32(bitRate, bitRate),
    descriptor(5, config),
  );
  const [streamId, flags] = [u16(0), zeros(1)];
  const predefinedForMp4 = Buffer.from([2]);
  return descriptor(3, streamId, flags, decoder, descriptor(6, predefinedForMp4));
}

function descriptor(tag: number, ...body: Buffer[]): Buffer {
  const content = Buffer.concat(body);
  return Buffer.concat([Buffer.from([tag, 0x80, 0x80, 0x80, content.length]), content]);
}

function box(type: string, ...body: Buffer[]): Buffer {
  const size = body.reduce((sum, part) => sum + part.length, 8);
  return Buffer.concat([u32(size), text(type), ...body]);
}

const fullBox = (type: string, flags: number, ...body: Buffer[]) => box(type, u32(flags), ...body);
const unityMatrix = () => u32(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000);
const text = (letters: string) => Buffer.from(letters, "latin1");
const zeros = (length: number) => Buffer.alloc(length);
const u32 = (...values: number[]) => list(values);

function u16(...values: number[]): Buffer {
  const bytes = zeros(values.length * 2);
  values.forEach((value, i) => {
    bytes.writeUInt16BE(value, i * 2);
  });
  return bytes;
}

/** Takes a list, since a long recording has more frames than a call can have arguments. */
function list(values: readonly number[]): Buffer {
  const bytes = zeros(values.length * 4);
  values.forEach((value, i) => {
    bytes.writeUInt32BE(value, i * 4);
  });
  return bytes;
}
