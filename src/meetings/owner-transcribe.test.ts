import assert from "node:assert/strict";
import { chmodSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "node:test";
import { systemClock } from "../base/clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { createFinalPass } from "./final-pass.ts";
import { createOwnerTranscribe } from "./owner-transcribe.ts";
import { spansOf, speechSpans } from "./speech-spans.ts";
import { sound } from "./testing/test-store.ts";

test("silences of a file become the stretches of speech between them", () => {
  const said = (...marks: [string, number][]) =>
    marks.map(([mark, at]) => `silence_${mark}: ${at}`).join("\n");
  const cases: [string, string, number, [number, number][]][] = [
    ["no silence", "", 10, [[0, 10]]],
    ["silent to the end", said(["start", 4]), 10, [[0, 4.15]]],
    ["silent at first", said(["end", 2], ["start", 4], ["end", 9.8]), 10, [[1.85, 4.15]]],
    [
      "long speech is cut",
      "",
      32,
      [
        [0, 15.15],
        [14.85, 30.15],
        [29.85, 32],
      ],
    ],
  ];
  for (const [name, text, total, expected] of cases)
    assert.deepEqual(
      spansOf(text, total).map(({ from, to }) => [from, to].map((n) => Number(n.toFixed(2)))),
      expected,
      name,
    );
});

test("when ffmpeg fails in the middle of a file, all of it is heard", async (t) => {
  const ffmpeg = join(tempFolder(t), "ffmpeg");
  for (const [end, to] of [
    ["exit 0", 4.15],
    ["kill -9 $$", 10],
  ] as const) {
    writeFileSync(ffmpeg, `#!/bin/sh\necho "silence_start: 4" >&2\n${end}\n`, { mode: 0o755 });
    assert.deepEqual(await speechSpans(ffmpeg, "piece.wav", 10), [{ from: 0, to }]);
  }
});

test("the owner's speech program is asked again in the likely language; a release never runs it", async (t) => {
  const home = tempFolder(t);
  const models = join(home, ".tarvenkit/models");
  mkdirSync(models, { recursive: true });
  writeFileSync(join(models, "ggml-large-v3-turbo.bin"), "");
  const cli = join(home, "whisper-cli");
  writeFileSync(
    cli,
    `#!/bin/sh
case "$*" in
  *"-l auto"*) echo "auto-detected language: fa (p = 0.91)" >&2; echo "[00:00:01.500 --> 00:00:03.000]  wrong" ;;
  *) echo "[00:01:02.250 --> 00:01:03.000]  $6" ;;
esac
`,
  );
  chmodSync(cli, 0o755);
  let isRelease = false;
  const { legacySeg, bridgeOn } = createOwnerTranscribe({
    env: {},
    home,
    release: () => isRelease,
    ffmpeg: () => null,
    rules: { getEngine: () => "cohere" },
    tools: {} as never,
    clock: systemClock,
    log() {},
    toolFolder: home,
  });
  assert.equal(bridgeOn(), false);
  const temporary = process.env.TMPDIR ?? tmpdir();
  process.env.TMPDIR = tempFolder(t);
  t.after(() => {
    process.env.TMPDIR = temporary;
  });
  assert.deepEqual(await legacySeg({ pcm: sound(1) }, { fast: true }), {
    lang: "ar",
    lines: [{ t: 62, text: "ar" }],
    engine: "whisper-cli",
  });
  assert.deepEqual(readdirSync(tmpdir()), []);
  isRelease = true;
  await assert.rejects(legacySeg({ pcm: sound(1) }, { fast: true }), /No fallback engine in a release/);
});

test("the second reading keeps the better text and gives up after three failures", async (t) => {
  const file = join(tempFolder(t), "piece.wav");
  writeFileSync(file, "");
  const piece = (i: number, lang: string, text: string) =>
    aPiece({ i, lang, file, engine: "whisper-warm", lines: [{ t: i, text }] });
  const meeting = aMeeting({
    segments: [
      piece(0, "en", "we wil lunch it"),
      piece(1, "en", "the plan is good"),
      piece(2, "ar", "نطلق المشروع"),
      ...[3, 4, 5, 6].map((i) => piece(i, "en", "fails")),
    ],
  });
  const answers = ["نطلق المشروع غدًا", "we will launch it", "..."];
  const asked: string[] = [];
  const finalPass = createFinalPass({
    budgetMs: 60_000,
    isOn: () => true,
    rules: { liveLangs: () => ["en", "ar"], fixedLang: () => undefined },
    loadedLang: () => "ar",
    read: async (one, lang) => {
      asked.push(`${one.i} ${lang}`);
      const answer = answers.shift();
      if (!answer) throw new Error("busy");
      return answer;
    },
    clock: systemClock,
    log() {},
  });
  assert.equal(await finalPass(meeting), 2);
  assert.deepEqual(asked, ["2 ar", "0 en", "1 en", "3 en", "4 en", "5 en"]);
  assert.deepEqual(
    meeting.segments.slice(0, 3).map((one) => [one?.lines[0]?.text, one?.final]),
    [
      ["we will launch it", true],
      ["the plan is good", undefined],
      ["نطلق المشروع غدًا", true],
    ],
  );
});
