import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { startDictation } from "../../dev/dictation/start-dictation.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import { createOwnerNotes } from "./owner-notes.ts";
import { ended } from "./testing/ended.ts";
import { testStore } from "./testing/test-store.ts";

const SAYING = "We launch in March and Sara writes the whole plan until Monday, said Omar today";

/** A finished recording in a store whose owner has the dictation program, and each text that the model was given. */
function owner(t: { after(run: () => void): void }) {
  const home = tempFolder(t);
  const asked: string[] = [];
  const { store, logged } = testStore(t, {
    home,
    owner: {
      bridgeOn: () => false,
      finalPass: async () => 0,
      notes: createOwnerNotes({ home, env: {} }),
    },
    summarizer: async (_system, prompt) => {
      asked.push(prompt);
      return JSON.stringify({ title: "Launch", summary: "It launches." });
    },
  });
  const meeting = aMeeting({
    status: "transcribing",
    elapsed: 61.4,
    segments: [aPiece({ lines: [{ t: 0, text: SAYING }] })],
  });
  mkdirSync(join(store.dir(meeting.id), "segments"), { recursive: true });
  store.save(meeting);
  return {
    home,
    store,
    meeting,
    /** The text of the last minutes, made from the end of the meeting on, or anew. */
    async minutesFrom(what: "end" | "regen") {
      asked.length = 0;
      if (what === "end") store.enqueue(meeting, null);
      else await store.regen(meeting.id);
      await ended(store);
      assert.equal(meeting.summary?.title, "Launch");
      return asked.join();
    },
    failures: () => logged.filter(({ error }) => error).map(({ ev, error }) => `${ev}: ${error}`),
  };
}

test("what the owner corrects in the meeting's note stands in the next minutes, until more was heard", async (t) => {
  const { home, meeting, minutesFrom, failures } = owner(t);
  const dictation = await startDictation({ home });
  t.after(() => dictation.stop());
  assert.match(await minutesFrom("end"), /Sara writes/);
  assert.deepEqual(dictation.folders, [{ id: "folder-1", name: "Meetings" }]);
  const note = {
    id: "note 1",
    title: "Budget",
    content: `[00:00] ${SAYING}`,
    note_type: "meeting",
    audio_duration_seconds: 61,
    folder_id: "folder-1",
  };
  assert.deepEqual(dictation.notes, [note]);

  dictation.notes[0]!.content = SAYING.replace("Sara", "Sarah");
  assert.match(await minutesFrom("regen"), /Sarah writes/);
  dictation.notes[0]!.content = "too short";
  assert.match(await minutesFrom("regen"), /Sara writes/);

  dictation.notes[0]!.content = SAYING.replace("Sara", "Sarah");
  meeting.segments.push(aPiece({ i: 1, t0: 3, lines: [{ t: 3, text: "And Lina prints the invitations." }] }));
  assert.match(await minutesFrom("end"), /Sara writes[\s\S]*Lina prints/);
  assert.equal(dictation.notes.length, 1);

  dictation.notes.length = 0;
  await minutesFrom("end");
  assert.deepEqual([dictation.notes.length, meeting.owNoteId], [1, "note 2"]);
  dictation.notes[0]!.content = SAYING.replace("Sara", "Sarah");
  assert.match(await minutesFrom("regen"), /Sarah writes/);
  assert.deepEqual(failures(), []);
});

test("with the dictation program closed, or gone without a word, the minutes come at once", async (t) => {
  const { home, minutesFrom, failures } = owner(t);
  const began = performance.now();
  assert.match(await minutesFrom("end"), /Sara writes/);
  const dictation = await startDictation({ home });
  await minutesFrom("end");
  await dictation.stop({ crashes: true });
  assert.match(await minutesFrom("regen"), /Sara writes/);
  assert.ok(performance.now() - began < 5000);
  assert.deepEqual(failures(), ["ow-note-failed: ENOENT open", "ow-note-read-failed: fetch failed"]);
});
