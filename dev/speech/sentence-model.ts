import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { madeOnce } from "./made-once.ts";

type ModelLanguage = "en" | "ar";

/**
 * A speech model of 7 MB with which the real speech server hears one and the same sentence in whatever sound it
 * is given, silence included: for machines that cannot have a real model.
 */
export function sentenceModel(sentence: string, language: ModelLanguage): Promise<string> {
  const key = createHash("sha256")
    .update(readFileSync(fileURLToPath(import.meta.url)))
    .update(`${language} ${sentence}`)
    .digest("hex");
  return madeOnce(`sentence-${language}-${key.slice(0, 16)}.bin`, (draft) =>
    writeFileSync(draft, modelBytes(sentence, language)),
  );
}

const WIDTH = 64;
const TOKENS = 51865; // the size of the multilingual vocabulary
const HEARD = 1500;
const SAID = 448;
const MELS = 80;
const FREQUENCIES = 201;
const END = 50257;
const START = 50258;
const LANGUAGE = { en: 50259, ar: 50272 };
const TIME_ZERO = 50364; // each later token is 0.02 s more

/**
 * Every layer is zero, so what the decoder says depends on the position alone, and the position table holds,
 * for each place, the token that is wanted there.
 */
function modelBytes(sentence: string, language: ModelLanguage): Buffer {
  const words = sentence
    .trim()
    .split(/\s+/)
    .map((word) => ` ${word}`);
  const tokens = tokenDirections();
  const wanted = [LANGUAGE[language], START, TIME_ZERO, ...words.keys(), TIME_ZERO + 100, END];
  const places = new Float32Array(SAID * WIDTH);
  for (let place = 0; place < SAID; place++) {
    const token = wanted[Math.min(place, wanted.length - 1)]!;
    for (let i = 0; i < WIDTH; i++) places[place * WIDTH + i] = 40 * tokens[token * WIDTH + i]!;
  }

  const vocabulary = [...words, " ", " -", " '"]; // the program looks the last three up by name
  return Buffer.concat([
    ints(0x67676d6c, TOKENS, HEARD, WIDTH, 1, 1, SAID, WIDTH, 1, 1, MELS, 1),
    ints(MELS, FREQUENCIES),
    Buffer.alloc(MELS * FREQUENCIES * 4),
    ints(vocabulary.length),
    ...vocabulary.flatMap((word) => [ints(Buffer.byteLength(word)), Buffer.from(word)]),
    tensor("encoder.positional_embedding", [WIDTH, HEARD]),
    tensor("encoder.conv1.weight", [3, MELS, WIDTH]),
    tensor("encoder.conv1.bias", [1, WIDTH]),
    tensor("encoder.conv2.weight", [3, WIDTH, WIDTH]),
    tensor("encoder.conv2.bias", [1, WIDTH]),
    ...norm("encoder.ln_post"),
    ...block("encoder.blocks.0", ["attn"]),
    tensor("decoder.positional_embedding", [WIDTH, SAID], places),
    tensor("decoder.token_embedding.weight", [WIDTH, TOKENS], tokens),
    ...norm("decoder.ln"),
    ...block("decoder.blocks.0", ["attn", "cross_attn"]),
  ]);
}

/** One direction for each token, the same at every run. */
function tokenDirections(): Float32Array {
  const tokens = new Float32Array(TOKENS * WIDTH);
  let seed = 7;
  for (let token = 0; token < TOKENS; token++) {
    const row = tokens.subarray(token * WIDTH, (token + 1) * WIDTH);
    for (let i = 0; i < WIDTH; i++) {
      seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff;
      row[i] = seed / 0x7fffffff - 0.5;
    }
    const length = Math.hypot(...row);
    for (let i = 0; i < WIDTH; i++) row[i]! /= length;
  }
  return tokens;
}

function block(name: string, attentions: string[]): Buffer[] {
  const attention = (kind: string) => [
    ...norm(`${name}.${kind}_ln`),
    ...["query", "key", "value", "out"].flatMap((part) => [
      tensor(`${name}.${kind}.${part}.weight`, [WIDTH, WIDTH]),
      ...(part === "key" ? [] : [tensor(`${name}.${kind}.${part}.bias`, [WIDTH])]),
    ]),
  ];
  return [
    ...attentions.flatMap(attention),
    ...norm(`${name}.mlp_ln`),
    tensor(`${name}.mlp.0.weight`, [WIDTH, 4 * WIDTH]),
    tensor(`${name}.mlp.0.bias`, [4 * WIDTH]),
    tensor(`${name}.mlp.2.weight`, [4 * WIDTH, WIDTH]),
    tensor(`${name}.mlp.2.bias`, [WIDTH]),
  ];
}

function norm(name: string): Buffer[] {
  return [
    tensor(`${name}.weight`, [WIDTH], new Float32Array(WIDTH).fill(1)),
    tensor(`${name}.bias`, [WIDTH]),
  ];
}

function tensor(name: string, shape: number[], values?: Float32Array): Buffer {
  const data = values ?? new Float32Array(shape.reduce((all, side) => all * side, 1));
  const short = shape.length > 1 && name.endsWith(".weight");
  return Buffer.concat([
    ints(shape.length, name.length, short ? 1 : 0, ...shape),
    Buffer.from(name),
    Buffer.from(short ? halves(data).buffer : data.buffer),
  ]);
}

function ints(...values: number[]): Buffer {
  const bytes = Buffer.alloc(4 * values.length);
  for (const [i, value] of values.entries()) bytes.writeInt32LE(value, 4 * i);
  return bytes;
}

/** 16-bit floating-point numbers; those too small for them become 0. */
function halves(values: Float32Array): Uint16Array<ArrayBuffer> {
  const bits = new Uint32Array(values.buffer, values.byteOffset, values.length);
  return Uint16Array.from(bits, (word) => {
    const sign = (word >>> 16) & 0x8000;
    const exponent = ((word >>> 23) & 255) - 112;
    if (exponent <= 0) return sign;
    return sign | (exponent >= 31 ? 0x7bff : (exponent << 10) | ((word & 0x7fffff) >>> 13));
  });
}
