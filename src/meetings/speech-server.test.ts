import assert from "node:assert/strict";
import { chmodSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { SAID, testSpeech, VOICE } from "../../dev/speech/for-tests.ts";
import { minutes, movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { spawnWatched } from "../platform/guarded-child.ts";
import { createLanguageRules, createSpeechHooks, LiveStt, whisperEngine } from "../speech/index.ts";
import { BROKEN_TEXT } from "../words/missing-transcript.ts";
import { testStore } from "./testing/test-store.ts";

test("pieces wait for a speech server that can't start, and become minutes once it can", async (t) => {
  const { server, modelEn, vad } = await testSpeech();
  const home = tempFolder(t);
  const bin = join(home, "whisper-server");
  const install = (script: string) => {
    writeFileSync(bin, `#!/bin/sh\n${script}\n`);
    chmodSync(bin, 0o755);
  };
  install("exit 3");

  const clock = movedClock();
  const log = () => {};
  const live = new LiveStt({
    clock,
    log,
    languages: createLanguageRules({ env: {}, home }),
    hooks: createSpeechHooks(),
    whisper: whisperEngine({
      paths: { bin, model: modelEn, vad },
      guardedSpawn: (command, args) => spawnWatched(process.pid, command, args),
      clock,
      log,
    }),
  });
  t.after(() => live.stop());
  const { store } = testStore(t, {
    clock,
    createLive: () => live,
    summarizer: async (_system, prompt) => JSON.stringify({ title: "Launch", summary: prompt.slice(-44) }),
  });
  /** Real processes need real time beside the clock's. */
  const until = async (isTrue: () => boolean, step: number) => {
    for (let i = 0; !isTrue(); i++) {
      assert.ok(i < 4000, "nothing happened for too long");
      await clock.advance(step);
      await new Promise((later) => setTimeout(later, 20));
    }
  };

  const meeting = store.start();
  store.segment(0, VOICE, 0, false, 3);
  await until(() => meeting.segments[0]?.status !== "pending", 250);
  store.segment(1, VOICE, 3, false, 6);
  await until(() => meeting.segments[1]?.status === "waiting", 250);
  assert.equal(store.engineWaitText(meeting), BROKEN_TEXT);
  store.segment(-1, null, 0, true, 6);
  await until(() => meeting.status === "waiting", 250);
  assert.equal(meeting.error, BROKEN_TEXT);

  install(`exec "${server}" "$@"`);
  await clock.advance(minutes(1));
  await until(() => meeting.status === "done", 20);
  assert.deepEqual(
    meeting.segments.map((piece) => piece?.lines[0]?.text),
    [SAID.en, SAID.en],
  );
  assert.deepEqual([meeting.title, meeting.error], ["Launch", ""]);
  assert.match(meeting.summary?.summary ?? "", /first of March$/);
});
