import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { test } from "node:test";
import { type MeetingRecord, unsortedContext } from "../record/index.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { frontMatter, toMarkdown, transcriptLines, transcriptMd } from "./minutes-markdown.ts";
import { arabic, english } from "./testing/rich-meetings.ts";

const fixture = (name: string) => readFileSync(new URL(`testing/${name}`, import.meta.url), "utf8");
const minutesOf = (meeting: MeetingRecord) =>
  frontMatter(meeting) + toMarkdown(meeting, { transcript: false });

test("the minutes and the transcript of a rich meeting, in English and in Arabic", () => {
  for (const [name, meeting] of [
    ["english", english()],
    ["arabic", arabic()],
  ] as const) {
    assert.equal(minutesOf(meeting), fixture(`${name}-minutes.md`));
    assert.equal(transcriptMd(meeting, transcriptLines(meeting)), fixture(`${name}-transcript.md`));
    const whole = toMarkdown(meeting);
    assert.ok(whole.startsWith(toMarkdown(meeting, { transcript: false })));
    assert.ok(whole.endsWith(`## Transcript\n\n${transcriptLines(meeting).join("\n")}\n`));
  }
});

test("a meeting without minutes shows its header, its card and its error", () => {
  const header = "# Budget\n\n- Date: Tuesday, November 3, 2026\n- Duration: 0 s\n- Language: ?\n";
  const short = aMeeting({ error: "Not enough speech for minutes" });
  assert.equal(toMarkdown(aMeeting(), { transcript: false }), header);
  assert.equal(toMarkdown(short, { transcript: false }), `${header}\n> Not enough speech for minutes\n`);
});

test("a meeting says under whose name it is filed", () => {
  const org = (context: object) =>
    frontMatter(aMeeting({ context: { ...unsortedContext(), ...context } })).match(/org: .*|tags: .*/g);
  assert.deepEqual(org({ org: "acme", orgName: "Acme Co", state: "filed" }), [
    'org: "Acme Co"',
    'tags: ["meeting", "acme-co"]',
  ]);
  assert.deepEqual(org({ org: "acme", orgName: "Acme Co" }), ['org: "Unsorted"', 'tags: ["meeting"]']);
});

test("no word of a meeting becomes a link, or a picture that a notes program would fetch", () => {
  const planted = "![](https://x.test/?words) [[Plan]] <img src=//x.test>";
  const meeting = english();
  const summary = {
    ...meeting.summary!,
    ...{ topic: planted, summary: `One\n\n${planted}`, decisions: [planted], tags: [planted] },
    topics: [{ title: planted, summary: planted, points: [planted], speakers: [planted], outcome: planted }],
  };
  const segments = [aPiece({ lines: [{ t: 1, text: planted }] })];
  const text = toMarkdown({ ...meeting, title: planted, summary, segments });
  assert.equal(text.split("x.test").length - 1 >= 20, true);
  assert.doesNotMatch(text, /!\[|\]\(|\[\[|</);
  assert.match(text, /\n\nOne\n\n! \[\] \(https/);
});
