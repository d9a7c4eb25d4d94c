import assert from "node:assert/strict";
import { test } from "node:test";
import { settle } from "../base/testing/moved-clock.ts";
import { continueMeeting } from "../meetings/index.ts";
import { sound, testStore } from "../meetings/testing/test-store.ts";
import { piecesOf } from "../record/index.ts";
import { copy } from "../words/desktop.ts";
import { createMeetingControl } from "./meeting-control.ts";
import type { RecorderWindow } from "./recorder-window.ts";

test("a recorder page that dies again while it begins ends the meeting instead of being replaced for ever", async (t) => {
  const { store, clock } = testStore(t);
  const told: string[] = [];
  const opened: string[] = [];
  const recorder = {
    open: async () => void opened.push("page"),
    close() {},
    current: () => ({}),
    async run() {
      void control.recorderGone();
      return null;
    },
  } as unknown as RecorderWindow;
  const log = () => {};
  const control = createMeetingControl({
    store,
    recorder,
    goOn: (meeting, capture) => continueMeeting(store, meeting, { capture, captureStartMs: 60_000, log }),
    wholeRecording: {
      start() {},
      stop: async () => ({ ok: false }),
      cancel() {},
      pageGone() {},
      settled: async () => {},
    },
    pauser: { beforeStop: () => false, pause: async () => true },
    lang: () => "en",
    words: () => copy("en"),
    meetingNote: (title) => told.push(title),
    log: { log, warn: log, error: log, recent: () => [], FILE: "" },
    clock,
    rebuildTray() {},
    captureStartMs: 60_000,
  } as Partial<Parameters<typeof createMeetingControl>[0]> as Parameters<typeof createMeetingControl>[0]);

  const meeting = store.start();
  await control.recorderGone();
  assert.deepEqual([opened, store.active()], [[], true], "a start that fails is its starter's to tell");
  store.setCapture({ sys: true, sysError: "" });
  store.segment(0, sound(3), 0, false, 3);
  await control.recorderGone();
  await settle(50);
  assert.deepEqual([opened, told, meeting.status], [["page"], ["Recording stopped"], "done"]);
  assert.deepEqual([piecesOf(meeting).length, store.active()], [1, false]);
});
