import assert from "node:assert/strict";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import { test } from "node:test";
import { minutes } from "../base/testing/moved-clock.ts";
import { testStore } from "../meetings/testing/test-store.ts";
import { type MeetingRecord, unsortedContext } from "../record/index.ts";
import { aMeeting, aSummary } from "../record/testing/a-meeting.ts";
import { deferRebuilds } from "./reindex.ts";

type Context = { after(run: () => void): void };

function exportStore(t: Context, { flat = false } = {}) {
  const { store, home, logged, clock } = testStore(t);
  const base = join(home, "Meetings");
  store.exportRoot = () => base;
  store.isFlat = () => flat;
  const add = (fields: Partial<MeetingRecord>) => {
    const meeting = aMeeting(fields);
    mkdirSync(store.dir(meeting.id), { recursive: true });
    store.saveQuietly(meeting);
    store.exportMeeting(meeting);
    return meeting;
  };
  const read = (...path: string[]) => {
    store.indexes.finish();
    return readFileSync(join(base, ...path), "utf8");
  };
  const treeOf = () => {
    store.indexes.finish();
    return tree(base);
  };
  return { store, base, logged, clock, add, read, tree: treeOf };
}

/** Every file and link below a folder, a link with where it points. */
function tree(folder: string, below = ""): string[] {
  return readdirSync(join(folder, below), { withFileTypes: true })
    .flatMap((entry) => {
      const path = join(below, entry.name);
      if (entry.isDirectory()) return tree(folder, path);
      return entry.isSymbolicLink() ? `${path} -> ${readlinkSync(join(folder, path))}` : path;
    })
    .sort();
}

const filed = (org: string, more = {}) => ({ ...unsortedContext(), org, state: "filed" as const, ...more });
const summary = (text: string, tags: string[]) => aSummary({ summary: text, tags });

test("the flat layout: one index for all, and shortcuts by topic", (t) => {
  const { add, read, tree } = exportStore(t, { flat: true });
  add({
    context: filed("orrin"),
    elapsed: 65,
    summary: summary("Is it v1.5? Yes. More.", ["first quarter", "b", "c", "d", "e"]),
  });
  add({
    id: "2026-10-30-0900",
    startedAt: new Date(2026, 9, 30, 9).getTime(),
    title: "Budget",
    summary: summary("", ["b"]),
  });
  assert.deepEqual(
    tree().filter((path) => !/By Topic.(?:first|c|d|e)/.test(path)),
    [
      "2026/2026-10-30/0900 · Budget/Budget.meeting",
      "2026/2026-10-30/0900 · Budget/Minutes.md",
      "2026/2026-10-30/0900 · Budget/Transcript.md",
      "2026/2026-11-03/0900 · Budget/Budget.meeting",
      "2026/2026-11-03/0900 · Budget/Minutes.md",
      "2026/2026-11-03/0900 · Budget/Transcript.md",
      "By Topic/b/0900 · Budget -> ../../2026/2026-11-03/0900 · Budget",
      "By Topic/b/2026-10-30 0900 · Budget -> ../../2026/2026-10-30/0900 · Budget",
      "Index.md",
    ],
  );
  assert.equal(
    read("Index.md"),
    `# Meetings

No organised meetings yet.

## Earlier meetings

Newest first. Browse by subject in the **By Topic** folder.

## 2026 · November

- **2026-11-03 09:00** · [Budget](2026/2026-11-03/0900%20%C2%B7%20Budget/Minutes.md) · 1 min 5 s — Is it v1.5?  \`#first-quarter\` \`#b\` \`#c\` \`#d\`
## 2026 · October

- **2026-10-30 09:00** · [Budget](2026/2026-10-30/0900%20%C2%B7%20Budget/Minutes.md) · 0 s  \`#b\`
`,
  );
});

test("the layout by organisation: filing moves the folder, and each organisation has its own index", (t) => {
  const { store, base, add, read, tree } = exportStore(t);
  const budget = add({ summary: summary("", ["money"]), vaultNote: { vault: "V", file: "x.md" } });
  add({ id: "b", title: "Plan", context: filed("acme", { orgName: "Acme: Co." }), elapsed: 42 });
  assert.ok(read("_Unsorted", "Index.md").startsWith("# Unsorted meetings\n\nNewest first."));

  const updated: string[] = [];
  store.on("update", ({ id }) => updated.push(id));
  store.file(budget.id, " ORRIN ");
  budget.context!.project = "kite/2";
  store.exportMeeting(budget);
  const month = "2026/11 November";
  const folder = `Orrin/${month}/2026-11-03 0900 · Budget`;
  assert.deepEqual(tree(), [
    `Acme Co (acme)/${month}/2026-11-03 0900 · Plan/Minutes.md`,
    `Acme Co (acme)/${month}/2026-11-03 0900 · Plan/Plan.meeting`,
    `Acme Co (acme)/${month}/2026-11-03 0900 · Plan/Transcript.md`,
    "Acme Co (acme)/Index.md",
    "Index.md",
    `${folder}/Budget.meeting`,
    `${folder}/Minutes.md`,
    `${folder}/Transcript.md`,
    `Orrin/By Project/kite 2/2026-11-03 0900 · Budget -> ../../${month}/2026-11-03 0900 · Budget`,
    `Orrin/By Topic/money/2026-11-03 0900 · Budget -> ../../${month}/2026-11-03 0900 · Budget`,
    "Orrin/Index.md",
  ]);
  assert.equal(
    read("Index.md"),
    "# Meetings\n\n[Orrin (1)](Orrin/Index.md) · [Acme Co (acme) (1)](Acme%20Co%20(acme)/Index.md)\n",
  );
  assert.match(read(folder, "Minutes.md"), /\norg: "Orrin"\n/);
  assert.match(readFileSync(join(store.dir(budget.id), "meeting.md"), "utf8"), /- Org: Orrin\n/);
  assert.deepEqual(updated, [budget.id]);
  assert.equal(
    JSON.parse(readFileSync(join(store.dir(budget.id), "meeting.json"), "utf8")).exportDir,
    join(base, folder),
  );
});

test("a meeting is filed under a known organisation, or under none", (t) => {
  const { store, add } = exportStore(t);
  const { id } = add({ pending: "context" });
  const released: string[] = [];
  store.release = (meeting) => void released.push(meeting.id);
  const cases: [string | null, string | undefined, object][] = [
    ["acme-2", "Acme", { org: "acme-2", orgName: "Acme", state: "filed", orgConfidence: 1 }],
    ["acme-2", undefined, { org: "acme-2", orgName: "Acme", state: "filed", orgConfidence: 1 }],
    ["other", undefined, { org: "other", state: "filed", orgConfidence: 1 }],
    ["personal", "Mine", { org: "personal", state: "filed", orgConfidence: 1 }],
    [null, undefined, { org: null, state: "unsorted", orgConfidence: 1 }],
  ];
  for (const [org, name, context] of cases)
    assert.deepEqual(store.file(id, org, name).context, {
      ...unsortedContext(),
      ...context,
      resolvedBy: "user",
    });
  const before = structuredClone(store.load(id));
  for (const org of ["Acme", "../x", "a b"])
    assert.throws(() => store.file(id, org), /^Error: unknown organisation$/);
  assert.deepEqual(store.load(id), before);
  assert.equal(released.length, cases.length);
});

test("a new title moves the folder with all that lies in it, and the audio with it", (t) => {
  const { store, base, add, tree } = exportStore(t, { flat: true });
  const meeting = add({ title: "New meeting" });
  const old = meeting.exportDir!;
  writeFileSync(join(old, "Notes.md"), "mine");
  const joined = join(store.dir(meeting.id), "audio.m4a");
  writeFileSync(joined, "sound");
  meeting.audio = joined;
  meeting.title = "خطة: الإطلاق";
  store.exportMeeting(meeting);
  const folder = join("2026", "2026-11-03", "0900 · خطة الإطلاق");
  const files = ["Audio.m4a", "Minutes.md", "Notes.md", "Transcript.md", "خطة الإطلاق.meeting"];
  assert.deepEqual(tree(), [...files.map((name) => join(folder, name)), "Index.md"]);
  assert.deepEqual([meeting.audio, existsSync(joined)], [join(base, folder, "Audio.m4a"), false]);

  meeting.title = "Launch";
  store.exportMeeting(meeting);
  assert.equal(readFileSync(meeting.audio!, "utf8"), "sound");
  assert.equal(dirname(meeting.audio!), meeting.exportDir);

  store.exportRoot = () => "";
  meeting.title = "Nowhere";
  store.exportMeeting(meeting);
  assert.equal(relative(base, meeting.exportDir!), join("2026", "2026-11-03", "0900 · Launch"));
});

test("the store's own audio stays until the saved record names the exported one", (t) => {
  const { store, add } = exportStore(t);
  const meeting = add({});
  const joined = join(store.dir(meeting.id), "audio.m4a");
  writeFileSync(joined, "sound");
  meeting.audio = joined;
  // No new record can be written.
  const inTheWay = join(store.dir(meeting.id), `meeting.json.${process.pid}.tmp`);
  mkdirSync(inTheWay);
  store.exportMeeting(meeting);
  assert.equal(readFileSync(joined, "utf8"), "sound");
});

test("two meetings of one minute with one title keep a folder each", (t) => {
  const { store, add } = exportStore(t, { flat: true });
  const first = add({ id: "a", title: "Sync" });
  const second = add({ id: "b", title: "Sync" });
  for (const meeting of [first, second, second, first]) store.exportMeeting(meeting);
  assert.deepEqual(
    [first, second].map(({ exportDir }) => basename(exportDir!)),
    ["0900 · Sync", "0900 · Sync (2)"],
  );
  for (const { id, exportDir } of [first, second])
    assert.match(readFileSync(join(exportDir!, "Minutes.md"), "utf8"), new RegExp(`^id: ${id}$`, "m"));
  first.title = "Plan";
  for (const meeting of [first, second]) store.exportMeeting(meeting);
  assert.equal(basename(second.exportDir!), "0900 · Sync (2)", "its folder doesn't move for another's sake");
});

test("a new folder for all meetings takes every one along, and nothing of ours stays in the old one", async (t) => {
  const { store, base, add, tree: before } = exportStore(t, { flat: true });
  for (const id of ["a", "b"]) add({ id, title: id, summary: summary("", ["money"]) });
  const old = before();
  store.exportRoot = () => `${base} 2`;
  await store.reexportAll();
  assert.deepEqual(tree(`${base} 2`), old);
  assert.deepEqual(readdirSync(base), []);

  const rebuilt: string[] = [];
  store.shortcuts.set = function (root, links) {
    rebuilt.push(root);
    return Map.prototype.set.call(this, root, links) as typeof this;
  };
  await store.reexportAll();
  assert.deepEqual(rebuilt, [`${base} 2`], "one index for all of them, at the end");
});

test("a person who has moved the folder of all meetings and then chooses it goes on in it", async (t) => {
  const { store, base, add, tree: before } = exportStore(t, { flat: true });
  for (const id of ["a", "b"]) add({ id, title: id });
  const old = before();
  const moved = join(dirname(base), "Dropbox", "Meetings");
  mkdirSync(dirname(moved));
  renameSync(base, moved);
  store.exportRoot = () => moved;
  await store.reexportAll();
  assert.deepEqual(tree(moved), old);
  assert.ok(store.load("a").exportDir!.startsWith(moved));
});

test("a meeting renamed while an index of thousands is written stands in it under its new title", async (t) => {
  const { store, add, read, tree } = exportStore(t, { flat: true });
  for (const id of ["a", "b"]) add({ id, title: id, summary: summary("", ["money"]) });
  const rebuildIndexes = deferRebuilds(store);
  store.exportMeeting(store.load("a"));
  store.list = () => {
    Reflect.deleteProperty(store, "list");
    const rows = store.list();
    setImmediate(() => store.rename("b", "Renamed"));
    for (const from = performance.now(); performance.now() - from < 10; );
    return rows;
  };
  await rebuildIndexes();
  assert.match(read("Index.md"), /\[Renamed\]/);
  assert.doesNotMatch(read("Index.md"), /\[b\]/);
  assert.deepEqual(
    tree().filter((path) => path.startsWith("By")),
    ["a", "Renamed"]
      .map((title) => {
        const folder = `0900 · ${title}`;
        return `By Topic/money/${folder} -> ../../2026/2026-11-03/${folder}`;
      })
      .sort(),
  );
});

test("files that people put into the shortcut folders stay, and an emptied organisation's folder goes", (t) => {
  const { store, base, add, tree } = exportStore(t);
  const meeting = add({ context: filed("orrin"), summary: summary("", ["money"]) });
  store.indexes.finish();
  const mine = join(base, "Orrin", "By Topic", "money", "mine.txt");
  writeFileSync(mine, "");
  store.file(meeting.id, "personal");
  assert.deepEqual(
    tree().filter((path) => path.startsWith("Orrin")),
    ["Orrin/By Topic/money/mine.txt"],
  );
  rmSync(mine);
  store.reindex([join(base, "Orrin")]);
  // The months that the meeting left behind are the person's to remove: only an empty folder goes.
  assert.deepEqual(
    tree().filter((path) => path.startsWith("Orrin")),
    [],
  );
});

test("a ticked task shows at once in the minutes and in the document", (t) => {
  const { store, add } = exportStore(t);
  const tasks = { ...summary("", []), actionItems: [{ task: "One" }, { task: "Two" }] };
  const { id, exportDir } = add({ summary: tasks });
  let told = 0;
  store.on("update", () => told++);
  store.setTodo(id, 1, true);
  store.setTodo(id, 0, true);
  store.setTodo(id, 0, false);
  assert.equal(told, 0, "a page that hears of its first tick would take back the second");
  assert.match(readFileSync(join(exportDir!, "Minutes.md"), "utf8"), /- \[ \] One\n- \[x\] Two\n/);
  const document = JSON.parse(readFileSync(join(exportDir!, "Budget.meeting"), "utf8"));
  assert.deepEqual(document.meeting.todo, { 0: false, 1: true });
});

test("a vault that fails is logged, the export goes on, and the note follows", async (t) => {
  const { store, logged, add, clock } = exportStore(t);
  store.vault = {
    vaultSync: () => {
      throw new Error("no vault");
    },
  };
  const meeting = add({ vaultNote: { vault: "V", file: "x.md" } });
  assert.deepEqual(logged, [{ ev: "vault-sync-failed", id: meeting.id, error: "no vault" }]);
  assert.ok(existsSync(join(meeting.exportDir!, "Minutes.md")));
  store.saveWithFiles(meeting);
  const note = { vault: "V", file: "y.md" };
  store.vault = { vaultSync: () => note };
  await clock.advance(minutes(1));
  assert.deepEqual([meeting.vaultNote, meeting.exportDue], [note, undefined]);
  store.vault = { vaultSync: () => null };
  store.exportMeeting(meeting);
  assert.equal(meeting.vaultNote, undefined);
});
