import assert from "node:assert/strict";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { HOST_PAIRS } from "../hosts/build-settings.ts";
import { createTokenStore } from "./token-store.ts";

const [{ preferred, legacy }] = HOST_PAIRS;
const SERVER = `https://${preferred}`;
const PAIR = { accessToken: "secret-a", refreshToken: "secret-r", expiresAt: 5 };

/** Turns every bit around: enough to see that no plain text reaches the disk. */
const flipped = (data: Uint8Array) => Buffer.from(data.map((byte) => byte ^ 0xff));
const keyStore = {
  available: () => true,
  encrypt: (text: string) => flipped(Buffer.from(text)),
  decrypt: (data: Uint8Array) => flipped(data).toString(),
};
const saved = (content: unknown) => keyStore.encrypt(JSON.stringify(content));

test("a sign-in survives a restart, sealed and for its server only", (t) => {
  const file = join(tempFolder(t), "made", "server-tokens.bin");
  createTokenStore({ file, keyStore, origin: SERVER }).set(PAIR);
  assert.ok(!readFileSync(file).includes("secret"));
  assert.equal(statSync(file).mode & 0o777, 0o600);
  assert.deepEqual(JSON.parse(keyStore.decrypt(readFileSync(file))), {
    ...PAIR,
    origin: `https://${legacy}`,
  });

  const next = createTokenStore({ file, keyStore, origin: SERVER });
  next.get()!.accessToken = "changed";
  assert.deepEqual(next.get(), PAIR);
  assert.equal(createTokenStore({ file, keyStore, origin: "https://other.example" }).get(), null);
  assert.ok(!existsSync(file));
});

test("a file is taken or deleted by what it holds", (t) => {
  const file = join(tempFolder(t), "server-tokens.bin");
  const cases: [content: Uint8Array, isTaken: boolean][] = [
    [saved(PAIR), true],
    [saved({ ...PAIR, origin: `https://${legacy}` }), true],
    [saved({ ...PAIR, origin: "http://127.0.0.1:8080" }), false],
    [saved({ ...PAIR, refreshToken: "" }), false],
    [Buffer.from("written on another computer"), false],
  ];
  for (const [content, isTaken] of cases) {
    writeFileSync(file, content);
    const pair = createTokenStore({ file, keyStore, origin: SERVER }).get();
    assert.deepEqual([pair, existsSync(file)], isTaken ? [PAIR, true] : [null, false]);
  }
});

test("without encryption a sign-in lasts for the run and touches no disk", (t) => {
  const file = join(tempFolder(t), "server-tokens.bin");
  const available = () => {
    throw new Error("locked");
  };
  const store = createTokenStore({ file, keyStore: { ...keyStore, available }, origin: SERVER });
  store.set(PAIR);
  assert.throws(() => store.set({ ...PAIR, refreshToken: "" }), { message: "not a token pair" });
  assert.deepEqual([store.get(), store.persistent(), existsSync(file)], [PAIR, false, false]);
});
