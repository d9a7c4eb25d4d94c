import assert from "node:assert/strict";
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { createInterface } from "node:readline";
import { test } from "node:test";
import { setTimeout as forMs } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { settle } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { docOf, toMarkdown } from "../minutes/index.ts";
import { transcriptText } from "../record/index.ts";
import { ended } from "./testing/ended.ts";
import { hearNumber } from "./testing/numbered-sound.ts";
import { pipeline, testStore } from "./testing/test-store.ts";
import { finishAll } from "./unfinished.ts";

/** `KILLS=200` tries more moments; each run goes on with the meetings that the last one left. */
const KILLS = Number(process.env.KILLS) || 6;
const RUNS_A_HOME = 5;

const program = fileURLToPath(new URL("testing/busy-days.ts", import.meta.url));

/** Answers the pieces that were saved, each with its meeting. */
async function killed(home: string, seed: number): Promise<string[]> {
  const child = spawn(process.execPath, ["--import", "tsx", program, home, String(seed)], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  const exit = once(child, "exit");
  const lines: string[] = [];
  const input = createInterface({ input: child.stdout });
  const isReady = once(input, "line");
  input.on("line", (line) => lines.push(line));
  const isOver = once(input, "close");
  await isReady;
  await forMs(Math.random() * 700);
  child.kill("SIGKILL");
  await Promise.all([exit, isOver]);
  return lines.slice(1);
}

test("an application killed at any moment loses and doubles no saved sound, and leaves no file older than its record", async (t) => {
  let home = "";
  let saved: string[] = [];
  for (let n = 1; n <= KILLS; n++) {
    if (n % RUNS_A_HOME === 1) {
      home = tempFolder(t);
      saved = [];
    }
    saved.push(...(await killed(home, n)));

    const { store, clock } = testStore(t, {
      home,
      createLive: () => pipeline(hearNumber),
      summarizer: async () => '{"title":"After the kill"}',
    });
    const base = join(home, "Meetings");
    mkdirSync(base, { recursive: true });
    store.exportRoot = () => base;
    store.isFlat = () => true;
    await store.ensureDocs();
    const where = `kill ${n} in ${home}`;
    assert.ok(
      store.list().every(({ status }) => status === "done" || status === "interrupted"),
      where,
    );
    const check = () => {
      for (const { id, status } of store.list()) {
        if (status !== "done") continue;
        const meeting = store.load(id);
        const minutes = readFileSync(join(meeting.exportDir!, "Minutes.md"), "utf8");
        const documents = readdirSync(meeting.exportDir!).filter((name) => name.endsWith(".meeting"));
        assert.deepEqual(
          documents.map((name) => JSON.parse(readFileSync(join(meeting.exportDir!, name), "utf8")).meeting),
          [JSON.parse(JSON.stringify(docOf(meeting).meeting))],
          `${where}: ${id} has an old document`,
        );
        assert.ok(
          minutes.endsWith(toMarkdown(meeting, { transcript: false })),
          `${where}: ${id} has old files`,
        );
      }
    };
    check();

    finishAll(store, { now: clock.now(), log() {} });
    await settle();
    await ended(store);
    check();
    const rows = store.list();
    assert.deepEqual(
      rows.filter(({ status }) => status !== "done"),
      [],
      where,
    );
    const texts = new Map(rows.map(({ id }) => [id, transcriptText(store.load(id))]));
    for (const line of saved) {
      const [id, piece] = line.split(" ") as [string, string];
      const times = texts.get(id)?.split(`number ${piece} `).length ?? 0;
      assert.equal(times - 1, 1, `${where}: piece ${piece} of ${id}`);
    }
    const folders = readdirSync(base)
      .filter((name) => /^\d{4}$/.test(name))
      .flatMap((year) => readdirSync(join(base, year)).flatMap((day) => readdirSync(join(base, year, day))));
    assert.deepEqual(
      folders.sort(),
      rows.map(({ exportDir }) => basename(exportDir!)).sort(),
      `${where}: one folder for each meeting`,
    );
    store.close();
    // Nobody has edited a file: none of ours may be taken for somebody's.
    const left = readdirSync(base, { recursive: true }).filter((path) => String(path).includes("(edited"));
    assert.deepEqual(left, [], where);
  }
});
