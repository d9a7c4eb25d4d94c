import assert from "node:assert/strict";
import { test } from "node:test";

test("loading the application reads no developer's switch: a release removes them only once it starts", async (t) => {
  const { env } = process;
  const read = new Set<string>();
  const noted = (name: string | symbol) => {
    if (/^(?:QUORVEL|KELOAPP)_/.test(String(name))) read.add(String(name));
    return name;
  };
  process.env = new Proxy(env, {
    get: (_, name) => Reflect.get(env, noted(name)),
    has: (_, name) => Reflect.has(env, noted(name)),
  });
  t.after(() => {
    process.env = env;
  });
  await import("./index.ts");
  assert.deepEqual([...read], []);
});
