import assert from "node:assert/strict";
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { blankCard } from "../record/index.ts";
import { syncVaults } from "./sync-vaults.ts";
import { owner } from "./testing/owner.ts";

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

test("a note links to an earlier meeting by the name that it has now", async (t) => {
  const { store, read, record, clock } = owner(t);
  const earlier = await record();
  await clock.advance(120_000);
  const later = await record();
  const ref = { id: earlier.id, title: "Launch", date: "2026-11-03" };
  later.followup = { ...blankCard(), final: true, link: [{ item: "Touches it", ref }] };
  store.rename(earlier.id, "Kite");
  store.rename(later.id, "Plan");
  assert.match(
    read("Orrin Work Vault", "Meetings", "2026-11-03 2138 Plan.md"),
    /- Touches it ↗ \[\[2026-11-03 2136 Kite\|2026-11-03 · Launch\]\]/,
  );
});

test("a conflicted copy stays until each line that its owner wrote stands whole in the note", async (t) => {
  const { root, read, notes, filesIn, settled, record, store } = owner(t);
  await record();
  await settled();
  const folder = ["Orrin Work Vault", "Meetings"];
  const note = filesIn(...folder)[0]!;
  const copy = note.replace(".md", " (Sara's conflicted copy).md");
  const text = read(...folder, note);
  writeFileSync(join(root, ...folder, copy), `${text}\npay the invoice\n`);
  const notesWith = async (line: string) => {
    writeFileSync(join(root, ...folder, note), `${text}\n${line}\n`);
    await syncVaults(store);
    await settled();
    return notes().length;
  };
  assert.equal(await notesWith("Do not pay the invoice"), 2);
  assert.equal(await notesWith("pay the invoice"), 1);
});

test("a meeting that ends while its vault can't be written gets its note later, also from the next run", async (t) => {
  const { store, root, home, logged, record, clock } = owner(t);
  writeFileSync(root, "");
  const meeting = await record();
  assert.equal(meeting.summary?.title, "Launch");
  const failed = logged.filter(({ ev }) => ev === "vault-sync-failed");
  assert.deepEqual(failed.at(-1), { ev: "vault-sync-failed", id: meeting.id, error: "ENOTDIR mkdir" });
  assert.equal(await syncVaults(store), 0);
  await clock.advance(60_000);
  store.close();

  const later = owner(t, { home });
  await later.store.ensureDocs();
  rmSync(root);
  await later.clock.advance(60_000);
  assert.deepEqual(later.notes(), ["Orrin Work Vault: 2026-11-03 2136 Launch.md"]);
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
