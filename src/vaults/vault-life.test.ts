import assert from "node:assert/strict";
import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { attempt } from "../base/attempt.ts";
import { ended } from "../meetings/testing/ended.ts";
import { pipeline, sound, testStore } from "../meetings/testing/test-store.ts";
import { syncVaults } from "./sync-vaults.ts";
import { createVaults } from "./vault-sync.ts";

const SAYING = "We launch in March and Sara writes the whole plan until Monday, said Omar today";
const MINUTES = {
  title: "Launch",
  summary: "It launches.",
  tags: ["kite"],
  attendees: ["Sara"],
  actionItems: [{ task: "Write the plan" }],
};

/** A store whose meetings go into vaults below its home; a home that is given is that of an earlier run. */
function owner(t: { after(run: () => void): void }, given: { home?: string } = {}) {
  const made = testStore(t, {
    ...given,
    createLive: () => pipeline(() => SAYING),
    summarizer: async () => JSON.stringify(MINUTES),
  });
  const { store, home, logged } = made;
  const root = join(home, "vaults");
  const vaults = createVaults({ root, home, log: (record) => logged.push(record) });
  store.vault = vaults.hooks;
  store.exportRoot = () => join(home, "Meetings");
  store.isFlat = () => true;
  const filesIn = (...path: string[]) => attempt(() => readdirSync(join(root, ...path))) ?? [];
  return {
    ...made,
    ...vaults,
    root,
    filesIn,
    read: (...path: string[]) => readFileSync(join(root, ...path), "utf8"),
    notes: () => filesIn().flatMap((vault) => filesIn(vault, "Meetings").map((name) => `${vault}: ${name}`)),
    async record() {
      const meeting = store.start();
      store.segment(0, sound(3), 0, false, 3);
      store.segment(1, sound(3), 3, true, 6);
      store.stopping();
      await Promise.all([...store.jobs.values()].flatMap((jobs) => [...jobs]));
      await ended(store);
      return meeting;
    },
  };
}

test("a meeting has one note from its first second on, wherever its title and organisation take it", async (t) => {
  const { store, notes, filesIn, read, settled, record } = owner(t);
  const seen: string[][] = [];
  const look = () => seen.at(-1)?.join() !== notes().join() && seen.push(notes());
  store.on("update", look);
  const { id } = await record();
  look();
  store.rename(id, "Kite launch");
  look();
  await settled();
  assert.deepEqual(filesIn("Orrin Work Vault", "Topics"), ["kite.md"]);

  store.file(id, "personal");
  look();
  await settled();
  assert.deepEqual(seen.slice(1), [
    ["Orrin Work Vault: 2026-11-03 2136 Launch.md"],
    ["Orrin Work Vault: 2026-11-03 2136 Kite launch.md"],
    ["Personal Vault: 2026-11-03 2136 Kite launch.md"],
  ]);
  assert.match(seen[0]!.join(), /^Orrin Work Vault: 2026-11-03 2136 [^:]+\.md$/);
  assert.deepEqual(filesIn("Orrin Work Vault", "Topics"), []);
  assert.match(read("Orrin Work Vault", "Actions.md"), /Nothing is open/);
  assert.match(read("Orrin Work Vault", "Home.md"), /\*\*0\*\* meetings/);
  assert.match(read("Personal Vault", "Actions.md"), /- \[ \] Write the plan/);
  assert.match(read("Personal Vault", "Home.md"), /\[\[Topics\/kite\]\] \(1\)/);

  await store.remove(id, async () => {});
  await settled();
  assert.deepEqual(notes(), []);
  assert.match(read("Personal Vault", "Home.md"), /\*\*0\*\* meetings/);
});

test("a meeting deleted while the drive of its vault is away leaves the vault once it is back", async (t) => {
  const made = owner(t);
  const { store, root, home, clock } = made;
  const meeting = await made.record();
  await clock.advance(120_000);
  const other = await made.record();
  await made.settled();
  assert.match(made.read("Orrin Work Vault", "Topics", "kite.md"), /## Meetings \(2\)/);

  renameSync(root, `${root} away`);
  await store.remove(meeting.id, async (folder) => rmSync(folder, { recursive: true }));
  await clock.advance(60_000);
  store.close();
  const later = owner(t, { home });
  await later.clock.advance(60_000);
  renameSync(`${root} away`, root);
  assert.equal(later.notes().length, 2);
  await later.clock.advance(60_000);
  await later.settled();
  assert.deepEqual(later.notes(), [`Orrin Work Vault: ${other.vaultNote?.file}`]);
  assert.match(later.read("Orrin Work Vault", "Topics", "kite.md"), /## Meetings \(1\)/);
  assert.equal(later.read("Orrin Work Vault", "Actions.md").match(/- \[ \] Write the plan/g)?.length, 1);
});

test("where the vaults can't be written a meeting still gets its minutes, and the log says why without its title", async (t) => {
  const { store, root, logged, record } = owner(t);
  writeFileSync(root, "");
  const meeting = await record();
  assert.equal(meeting.summary?.title, "Launch");
  const failed = logged.filter(({ ev }) => ev === "vault-sync-failed");
  assert.deepEqual(failed.at(-1), { ev: "vault-sync-failed", id: meeting.id, error: "ENOTDIR mkdir" });
  assert.equal(await syncVaults(store), 0);
});

test("all finished meetings are written at once, and their records say where", async (t) => {
  const { store, notes, read, settled, record, clock } = owner(t);
  const { vault } = store;
  store.vault = {};
  const first = await record();
  await clock.advance(120_000);
  await record();
  assert.equal(await syncVaults(store), 0);

  store.vault = vault;
  assert.equal(await syncVaults(store), 2);
  await settled();
  assert.equal(notes().length, 2);
  assert.match(read("Orrin Work Vault", "Home.md"), /\*\*2\*\* meetings/);
  const saved = JSON.parse(readFileSync(join(store.dir(first.id), "meeting.json"), "utf8"));
  assert.deepEqual(saved.vaultNote, { vault: "Orrin Work Vault", file: "2026-11-03 2136 Launch.md" });
});
