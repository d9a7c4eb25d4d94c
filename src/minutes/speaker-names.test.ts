import assert from "node:assert/strict";
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { testStore } from "../meetings/testing/test-store.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { transcriptFile } from "./speaker-names.ts";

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

test("the exported transcript names the speakers", (t) => {
  const { store, home } = testStore(t);
  store.exportRoot = () => join(home, "Meetings");
  const transcriptOf = (fields: object) => {
    const meeting = aMeeting({ segments, ...fields });
    mkdirSync(store.dir(meeting.id), { recursive: true });
    store.exportMeeting(meeting);
    return readFileSync(join(meeting.exportDir!, "Transcript.md"), "utf8");
  };
  assert.match(transcriptOf({ speakers: { list } }), /\*\*Speaker B:\*\* Two/);
  assert.match(transcriptOf({ speakers: { list: [] } }), /\*\*00:02\*\* Two/);
});
