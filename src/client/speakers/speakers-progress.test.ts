import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import { test } from "node:test";
import { minutes, seconds } from "../../base/testing/moved-clock.ts";
import { testStore } from "../../meetings/testing/test-store.ts";
import { aMeeting } from "../../record/testing/a-meeting.ts";
import { createSpeakersProgress } from "./speakers-progress.ts";

test("a sent recording is looked after until the server is done with it, seven times at most", async (t) => {
  const { store, clock } = testStore(t);
  const meeting = aMeeting();
  mkdirSync(store.dir(meeting.id));
  store.save(meeting);
  const from = clock.now();
  const looks: number[] = [];
  let isDone = false;
  const progress = createSpeakersProgress({
    store,
    clock,
    async refreshSpeakers() {
      looks.push((clock.now() - from) / 1000);
      return isDone;
    },
  });
  progress.ready(meeting.id);
  assert.deepEqual(meeting.speakers, { list: [], state: "uploading", pending: true });
  progress.uploaded(meeting.id, "done");
  assert.deepEqual(meeting.speakers, { list: [], state: "processing" });
  await clock.advance(minutes(60));
  assert.deepEqual(looks, [8, 28, 73, 163, 343, 643, 1243]);

  progress.uploaded(meeting.id, "processing");
  isDone = true;
  await clock.advance(minutes(60));
  assert.equal(looks.length, 8);

  meeting.speakers = { list: [{ key: "A" }], state: "done" };
  progress.ready(meeting.id);
  progress.uploaded(meeting.id, "processing");
  assert.deepEqual(meeting.speakers, { list: [{ key: "A" }], state: "done" });

  meeting.speakers = {};
  progress.uploaded(meeting.id, "none");
  progress.uploaded("gone", "processing");
  await clock.advance(seconds(7));
  assert.deepEqual([meeting.speakers?.state, looks.length], ["none", 8]);
});
