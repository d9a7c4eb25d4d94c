import assert from "node:assert/strict";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { test } from "node:test";
import { languageModel } from "../../dev/language-model/program.ts";
import { createPi } from "../minutes/index.ts";
import { type MeetingRecord, unsortedContext } from "../record/index.ts";
import { ended } from "./testing/ended.ts";
import { pipeline, sound, testStore } from "./testing/test-store.ts";

const summarizer = createPi({
  program: languageModel(),
  environment: () => ({ env: process.env, cloud: false }),
});

const MEETINGS = [
  {
    lang: "en",
    isFlat: true,
    place: /^2026.2026-11-03.2136 · (.+)$/,
    said: [
      "Good morning everyone. Let us begin with the new website.",
      "We decided to launch the new website on the first of March.",
      "Sarah will write the report by Friday.",
    ],
    minuted: ["We decided to launch the new website on the first of March.", "Sarah", "2026-11-06"],
  },
  {
    lang: "ar",
    isFlat: false,
    place: /^Orrin.2026.11 November.2026-11-03 2136 · (.+)$/,
    said: [
      "صباح الخير. نبدأ بميزانية الربع الأول.",
      "اتفقنا على خفض المصاريف بنسبة عشرة بالمئة.",
      "ستكتب سارة التقرير قبل يوم الخميس.",
    ],
    minuted: ["اتفقنا على خفض المصاريف بنسبة عشرة بالمئة.", "سارة", "2026-11-05"],
  },
] as const;

test("a meeting ends with its minutes in its folder, in either language and layout, and its document opens elsewhere", async (t) => {
  for (const { lang, isFlat, place, said, minuted } of MEETINGS) {
    const heard = [...said];
    const createLive = () => pipeline(() => heard.shift()!);
    const { store, home } = testStore(t, { summarizer, createLive, ffmpeg: () => "ffmpeg" });
    const base = join(home, "Meetings");
    Object.assign(store, { exportRoot: () => base, isFlat: () => isFlat });

    const context = { ...unsortedContext(), org: "orrin", state: "filed", resolvedBy: "user" } as const;
    const meeting = store.start({ lang, context });
    const liveFolder = meeting.exportDir!;
    for (const i of [0, 1, 2]) store.segment(i, sound(3), i * 3, i === 2, i * 3 + 3);
    await ended(store);

    const folder = meeting.exportDir!;
    assert.equal(relative(base, folder).match(place)?.[1], meeting.title);
    const { status, error } = meeting;
    assert.deepEqual([status, error, meeting.lang, existsSync(liveFolder)], ["done", "", lang, false]);
    const document = `${meeting.title}.meeting`;
    const names = ["Audio.m4a", "Minutes.md", "Transcript.md", document];
    assert.deepEqual(readdirSync(folder).sort(), names.sort());
    const minutes = readFileSync(join(folder, "Minutes.md"), "utf8");
    for (const text of minuted) assert.ok(minutes.includes(text), `${text} in ${minutes}`);
    const transcript = readFileSync(join(folder, "Transcript.md"), "utf8");
    for (const text of said) assert.ok(transcript.includes(text), text);

    const opened = testStore(t).store.importFile(join(folder, document));
    assert.deepEqual([opened.status, opened.title, opened.summary], ["done", meeting.title, meeting.summary]);
    const linesOf = ({ segments }: MeetingRecord) => segments.map((piece) => piece?.lines);
    assert.deepEqual(linesOf(opened), linesOf(meeting));
  }
});
