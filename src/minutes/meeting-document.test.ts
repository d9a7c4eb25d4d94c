import assert from "node:assert/strict";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { testStore } from "../meetings/testing/test-store.ts";
import { blankCard, type MeetingRecord, piecesOf } from "../record/index.ts";
import { exportDirOf } from "./import-guard.ts";
import { docOf } from "./meeting-document.ts";
import { toMarkdown } from "./minutes-markdown.ts";
import { arabic, english } from "./testing/rich-meetings.ts";

type Context = { after(run: () => void): void };

function computer(t: Context) {
  const { store, home } = testStore(t);
  store.exportRoot = () => join(home, "Meetings");
  const open = (document: unknown, ...beside: string[]) => {
    const folder = join(home, `Downloads ${readdirSync(home).length}`);
    mkdirSync(folder);
    for (const name of beside) writeFileSync(join(folder, name), "");
    const file = join(folder, "x.meeting");
    writeFileSync(file, typeof document === "string" ? document : JSON.stringify(document));
    return store.importFile(file);
  };
  return { store, home, open };
}

test("a document opens on another computer as the meeting it was", (t) => {
  const [here, there] = [computer(t), computer(t)];
  for (const given of [english(), arabic()]) {
    const sound = join(here.home, "joined.m4a");
    writeFileSync(sound, "sound");
    const meeting: MeetingRecord = {
      ...given,
      error: "",
      audio: sound,
      owNoteId: "n",
      vaultNote: { vault: "V", file: "x.md" },
      live5: { v: 1, s: null, usd: 0.2 },
    };
    mkdirSync(here.store.dir(meeting.id));
    here.store.exportMeeting(meeting);
    const folder = join(there.home, "mailed");
    mkdirSync(folder, { recursive: true });
    const [name] = readdirSync(meeting.exportDir!).filter((file) => file.endsWith(".meeting"));
    for (const file of [name!, "Audio.m4a"]) copyFileSync(join(meeting.exportDir!, file), join(folder, file));

    const opened = there.store.importFile(join(folder, name!));
    assert.equal(toMarkdown(opened), toMarkdown(meeting));
    assert.deepEqual(
      { ...opened, segments: [] },
      { ...given, error: "", segments: [], audio: join(folder, "Audio.m4a") },
    );
    const saved = join(there.store.dir(opened.id), "meeting.json");
    assert.deepEqual(JSON.parse(readFileSync(saved, "utf8")), JSON.parse(JSON.stringify(opened)));

    there.store.exportMeeting(opened);
    assert.equal(readFileSync(opened.audio!, "utf8"), "sound");
    assert.equal(dirname(opened.audio!), opened.exportDir);
    assert.ok(existsSync(join(folder, "Audio.m4a")), "what lay beside the document is the person's");
  }
});

test("a link beside a document isn't its sound", (t) => {
  const { store, home } = computer(t);
  const folder = join(home, "Mailed");
  mkdirSync(folder);
  writeFileSync(join(home, "key"), "secret");
  symlinkSync(join(home, "key"), join(folder, "Audio.m4a"));
  writeFileSync(join(folder, "x.meeting"), JSON.stringify(docOf({ ...english(), audio: "x" })));
  const opened = store.importFile(join(folder, "x.meeting"));
  store.exportMeeting(opened);
  assert.equal(opened.audio, undefined);
  assert.deepEqual(
    readdirSync(opened.exportDir!).filter((name) => name.startsWith("Audio")),
    [],
  );
});

test("a document tells nobody of earlier meetings that its owner hasn't let onto the card", (t) => {
  const { open } = computer(t);
  const ref = { id: "b", title: "Dismissals", date: "2026-11-01" };
  const waiting = {
    followup: { ...blankCard(), held: [{ kind: "ask" as const, item: { q: "Who goes?", ref } }] },
    linkAsk: { asks: [{ at: 1, choices: [ref] }] },
    live5: { v: 1 as const, s: null, usd: 0.2 },
  };
  const document = docOf({ ...english(), ...waiting });
  assert.doesNotMatch(JSON.stringify(document), /live5|Dismissals/);
  // Nor does one that an older version wrote.
  document.meeting = { ...document.meeting, ...waiting };
  assert.doesNotMatch(JSON.stringify(open(document)), /live5|Dismissals/);
});

test("what is no document of ours is refused, and nothing changes", (t) => {
  const { store, open } = computer(t);
  const document = (fields: object, meeting: object = { id: "a" }) => ({
    format: "quorvel-meeting",
    meeting,
    ...fields,
  });
  const not = "not a Quorvel meeting file";
  const newer = "this meeting was made by a newer Quorvane";
  const cases: [unknown, string | RegExp][] = [
    ["{", /JSON/],
    [[], not],
    [{ ...document({}), format: "other" }, not],
    [document({}, {}), not],
    [document({ more: " ".repeat(20 * 1024 * 1024) }), not],
    [document({ version: 1.5 }), not],
    [document({ version: 0 }), not],
    [document({ version: "x" }), not],
    [document({ version: 3 }), newer],
    [document({}, { id: "../a" }), "not a meeting id"],
    [document({}, { id: ["a"] }), "not a meeting id"],
  ];
  for (const [given, message] of cases)
    assert.throws(() => open(given), { message }, JSON.stringify(given).slice(0, 200));
  assert.deepEqual(store.list(), []);

  const old = open({ format: "keloapp-meeting", version: "2", meeting: { id: "a", status: "summarizing" } });
  assert.deepEqual(
    [old.status, old.context, old.exportDir, old.audio],
    ["interrupted", null, undefined, undefined],
  );
});

test("a document can't name a place, or bring a value that breaks the minutes", (t) => {
  const { store, open } = computer(t);
  const places = {
    exportDir: "/",
    liveDir: "/",
    audio: "/x",
    dir: "/",
    brainNote: "/",
    vaultNote: {},
    owNoteId: "n",
    exportDue: true,
    live5: { v: 1, s: null, usd: 0 },
    memoryLinks: { "2026-11-03-0900": { relation: "related" } },
    // With these a rename or a deletion here would reach another meeting of the account.
    server: { id: "0b3a2f6e-1111-4222-8333-444455556666" },
    finishRetry: { code: "network", n: 1, at: 0 },
    remote: true,
    fromServer: true,
  };
  const meeting = {
    id: "a",
    ...places,
    dropped: true,
    startedAt: 1e300,
    title: ["x"],
    elapsed: "5",
    later: { kept: true },
    segments: [
      { file: "/x", wav: "/x", path: "/x", t0: "0", lines: [{ t: 1, text: "Yes" }, { t: 2, text: {} }, 4] },
      "x",
      { t0: 5, pause: { seconds: 60, reason: "call" } },
    ],
    summary: {
      summary: 5,
      tags: [{}, "money"],
      actionItems: [{ task: "Pay\n# Now", due: {} }, 7],
      attendees: "x",
    },
    context: { org: {}, state: "odd", calendarEvent: 5 },
    followup: { ask: [{ q: {}, why: "x" }], held: [{ kind: "odd" }], at: "x" },
  };
  const opened = open({ format: "quorvel-meeting", version: 2, meeting });
  for (const place of [...Object.keys(places), "dropped"]) assert.equal(place in opened, false, place);
  assert.deepEqual((opened as { later?: unknown }).later, { kept: true });
  assert.deepEqual(
    piecesOf(opened).map(({ file, t0, lines }) => [file, t0, lines]),
    [
      [null, 0, [{ t: 1, text: "Yes" }]],
      [null, 5, []],
    ],
  );
  const { tags, actionItems, attendees } = opened.summary!;
  assert.deepEqual([tags, actionItems, attendees], [["money"], [{ task: "Pay\n# Now" }], []]);
  store.exportMeeting(opened);
  assert.match(readFileSync(join(opened.exportDir!, "Minutes.md"), "utf8"), /- \[ \] Pay # Now\n/);
});

test("a line break in what a document brings never begins a heading", (t) => {
  const { store, open } = computer(t);
  const forged = "x\n# Forged";
  const topic = { title: forged, summary: forged, points: [forged], speakers: [forged], outcome: forged };
  const opened = open({
    format: "quorvel-meeting",
    meeting: {
      ...{ id: "a", title: forged, date: forged, error: forged },
      segments: [{ i: 0, lines: [{ t: 0, text: forged }] }],
      summary: {
        ...{ topic: forged, tags: [forged], attendees: [forged], decisions: [forged], risks: [forged] },
        topics: [topic],
        actionItems: [{ task: forged, owner: forged, due: forged, priority: forged }],
      },
      followup: { final: true, at: 1, ask: [{ q: forged, why: forged, at: forged }] },
    },
  });
  store.exportMeeting(opened);
  for (const name of ["Minutes.md", "Transcript.md"]) {
    const file = readFileSync(join(opened.exportDir!, name), "utf8");
    assert.match(file, /Forged/);
    assert.doesNotMatch(file, /^# Forged/m, name);
  }
});

test("a meeting that the store has is opened from the store", (t) => {
  const { store, open } = computer(t);
  const meeting = english();
  mkdirSync(store.dir(meeting.id));
  store.exportMeeting(meeting);
  const document = docOf({ ...meeting, title: "Changed" });
  assert.equal(open(document, "Minutes.md"), meeting);
  const exported = meeting.exportDir!;
  assert.ok(existsSync(exported));

  rmSync(exported, { recursive: true });
  assert.equal(open(document).exportDir, exported);
  const adopted = open(document, "Minutes.md", "Notes.md", ".DS_Store").exportDir!;
  assert.notEqual(adopted, exported);
  assert.deepEqual([meeting.title, store.load(meeting.id).exportDir], ['Launch "Kite"', adopted]);
});

test("a copy of the account's gets its words from the document that somebody opens", (t) => {
  const { store, open } = computer(t);
  const meeting = english();
  const copy: MeetingRecord = { ...english(), segments: [], fromServer: true };
  mkdirSync(store.dir(meeting.id));
  store.saveWithFiles(copy);
  assert.equal(open(docOf(meeting)), copy);
  assert.match(readFileSync(join(copy.exportDir!, "Transcript.md"), "utf8"), /Good morning/);
});

test("only a meeting's own folder is taken for one", (t) => {
  const { home } = computer(t);
  const base = join(home, "Meetings");
  const folderWith = (folder: string, ...names: string[]) => {
    mkdirSync(join(home, folder), { recursive: true });
    for (const name of names) writeFileSync(join(home, folder, name), "");
    return exportDirOf(join(home, folder, "x.meeting"), base) === join(home, folder);
  };
  const own = ["x.meeting", "Minutes.md", "Transcript.md", "Audio.m4a"];
  mkdirSync(join(home, "d", "folder"), { recursive: true });
  assert.deepEqual(
    [
      folderWith("a", ...own, "Notes.md", "Minutes (edited).md", "Transcript (edited 2).md"),
      folderWith("b", ...own, "invoice.pdf"),
      folderWith("c", "x.meeting"),
      folderWith("d", ...own),
      folderWith("Meetings/2026/x", ...own, "slides.pdf"),
      folderWith("Meetings/2026/y", ...own, "another.meeting"),
    ],
    [true, false, false, false, true, false],
  );
});
