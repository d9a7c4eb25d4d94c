// Runs the test files it is given one after the other. All share this process: the application's code is loaded once,
// and one browser draws for everybody, which is a quarter of the time that such tests take.
import { resolve } from "node:path";
import { beforeEach } from "node:test";
import { pathToFileURL } from "node:url";

const LIMIT_MS = 180_000;

let loaded = () => {};
const everyFile = new Promise<void>((done) => {
  loaded = done;
});
let limit: NodeJS.Timeout | undefined;

beforeEach(async (test) => {
  // Loading keeps the computer busy, and the first test begins as soon as it is known.
  await everyFile;
  const { name } = test as { name: string };
  clearTimeout(limit);
  // It holds for what the test tidies up, too, and for what the last one leaves running.
  limit = setTimeout(() => {
    console.error(`✖ Not over after ${LIMIT_MS / 1000} s, so that nothing could follow: ${name}`);
    process.exit(1);
  }, LIMIT_MS).unref();
});

for (const file of process.argv.slice(2))
  await import(pathToFileURL(resolve(file)).href).catch((error: unknown) => {
    console.error(`✖ ${file} can't be loaded:`, error);
    process.exit(1);
  });
loaded();
