import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { Meetings } from "../meetings/index.ts";
import { testStore } from "../meetings/testing/test-store.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { speakerNames, transcriptFile } from "./speaker-names.ts";

const said = (t: number, text: string, sp?: string) => ({ t, text, ...(sp ? { sp } : {}) });
const list = [{ key: "A", name: "*Sara* [x]" }, { key: "B", name: "Omar", auto: true }, { key: "C" }];
const segments = [
  aPiece({ lines: [said(1, "One", "A"), said(2, "Two", "B"), said(3, "Three", "Z"), said(4, "Four")] }),
  aPiece({ t0: 5, pause: { seconds: 60, reason: "manual" } }),
];

test("each line names its speaker, and a guess is never stated as fact", () => {
  const lines = (meeting: object) =>
    transcriptFile(aMeeting({ segments, ...meeting }))
      .split("\n")
      .slice(4, -1);
  assert.deepEqual(lines({ speakers: { list } }), [
    "- **00:01** **Sara x:** One",
    "- **00:02** **Speaker B:** Two",
    "- **00:03** Three",
    "- **00:04** Four",
    "- **00:05** _Paused · 1 min_",
  ]);
  const transcript = [{ lines: [said(1, "واحد", "C")] }];
  assert.deepEqual(lines({ lang: "ar", speakers: { list, transcript, state: "done" } }), [
    "- **00:01** **المتحدث ج:** واحد",
  ]);
  assert.equal(lines({ speakers: { list, transcript, state: "running" } }).length, 5);
});

test("as an addition to the store: the exported transcript, and the recording of a dropped meeting", (t) => {
  const dropped: string[] = [];
  class Store extends Meetings {
    override dropSilently({ id }: { id: string }): void {
      dropped.push(id);
    }
  }
  Store.around("speaker names", speakerNames);
  const { store, home } = testStore(t, { Store });
  store.exportRoot = () => join(home, "Meetings");
  const transcriptOf = (meeting = aMeeting()) => {
    mkdirSync(store.dir(meeting.id), { recursive: true });
    store.exportMeeting(meeting);
    return readFileSync(join(meeting.exportDir!, "Transcript.md"), "utf8");
  };
  assert.match(transcriptOf(aMeeting({ segments, speakers: { list } })), /\*\*Speaker B:\*\* Two/);
  assert.match(transcriptOf(aMeeting({ segments, speakers: { list: [] } })), /\*\*00:02\*\* Two/);

  const meeting = aMeeting();
  const recordings = ["recording.aac", "recording.m4a"].map((name) => join(store.dir(meeting.id), name));
  for (const file of recordings) writeFileSync(file, "");
  store.dropSilently(meeting);
  assert.deepEqual(dropped, [meeting.id]);
  assert.deepEqual(recordings.map(existsSync), [false, false]);
});
