import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as forMs } from "node:timers/promises";
import { aRun } from "../../src/account/testing/a-run.ts";
import { systemClock } from "../../src/base/clock.ts";
import { memoryHeld, memoryNeeded, watchTurns } from "./measures/this-process.ts";
import { serverApart } from "./samples/server-apart.ts";
import { SAYING } from "./samples/store-in.ts";
import { writeRecord } from "./samples/write-record.ts";

const MEETINGS = 10_000;
const PIECES = 100;
/** Each is like the others. */
const MEASURED = 1000;

const home = mkdtempSync(join(tmpdir(), "quorvel-bench-"));
let imported = 0;
const server = await serverApart(join(home, "server"), (line) => {
  if (line.includes("/import 200")) imported++;
});
try {
  await signingIn();
} finally {
  server.stop();
  rmSync(home, { recursive: true, force: true });
}
process.exit(0);

/** Somebody who has recorded for years signs in for the first time. While a meeting records, nothing is sent. */
async function signingIn(): Promise<void> {
  for (let n = 0; n < MEETINGS; n++) {
    const record = aRecord(n);
    writeRecord(join(home, "meetings"), record);
    mkdirSync(join(home, "meetings", record.id, "segments"));
  }
  const { account, store, start } = aRun({ after() {} }, server, { home, clock: systemClock });
  store.list(); // as every start does
  await start();
  const before = memoryNeeded();

  // Another program can hold up any turn.
  const others = watchTurns();
  await forMs(10_000);
  const bare = others();
  const turns = watchTurns();
  await account.signIn("apple");
  let most = 0;
  while (imported < MEASURED) {
    await forMs(100);
    most = Math.max(most, memoryHeld());
  }
  // The next look at the account finds them all.
  await account.client()!.bridge.pull();
  console.log(`  signing in with 10,000 earlier meetings holds the event loop`);
  console.log(
    `    for at most ${turns().toFixed(0)} ms (goal 50 ms); without it, it was ${bare.toFixed(0)} ms`,
  );
  const inMB = (bytes: number) => `${((bytes - before) / 1024 / 1024).toFixed(0)} MB`;
  console.log(`    and takes ${inMB(most)} for a while; ${inMB(memoryNeeded())} stay (goal 10 MB)`);
}

function aRecord(n: number) {
  const segments = Array.from({ length: PIECES }, (_, i) => ({
    ...{ i, file: null, t0: i * 10, dur: 10, status: "done" as const, at: 0 },
    lines: [{ t: i * 10, text: SAYING }],
  }));
  const summary = { title: "Budget", topic: "", summary: SAYING, attendees: [], topicsDiscussed: [] };
  return {
    ...{ id: `2026-01-01-${String(n).padStart(5, "0")}`, title: "Budget", date: "", startedAt: n * 1e6 },
    ...{
      elapsed: PIECES * 10,
      status: "done" as const,
      sys: true,
      sysError: "",
      lang: "en",
      error: "",
      words: 1000,
    },
    ...{ lastSeg: true, context: null, detect: { auto: false }, segments },
    // Its files for people are written.
    exportDir: join(home, "Meetings", "2026", "2026-01-01", `0900 · Budget ${n}`),
    summary: { ...summary, tags: [], decisions: [SAYING], actionItems: [], risks: [] },
  };
}
