import assert from "node:assert/strict";
import { test } from "node:test";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import type { Notification } from "../desktop/index.ts";
import { createNotifications } from "./notifications.ts";

/** Lets everything go that nobody holds. */
async function forget(): Promise<void> {
  setFlagsFromString("--expose-gc");
  await new Promise((done) => setImmediate(done));
  runInNewContext("gc")();
}

test("a notification is held while it stands, since one that nobody holds stops answering, and no longer", async () => {
  const shown: WeakRef<{ happen(event: string): void }>[] = [];
  const opened: string[] = [];
  const { meetingNote } = createNotifications({
    desktop: {
      notifications: {
        supported: () => true,
        create() {
          const answers = new Map<string, () => void>();
          const notification = {
            show() {},
            close() {},
            on: (event: string, run: () => void) => void answers.set(event, run),
            happen: (event: string) => answers.get(event)?.(),
          };
          shown.push(new WeakRef(notification));
          return notification as unknown as Notification;
        },
      },
    },
    flash() {},
    isSeen: () => false,
    openMeeting: (id: string) => opened.push(id),
  } as unknown as Parameters<typeof createNotifications>[0]);
  const standing = () => shown.map((one) => one.deref() !== undefined);

  for (const id of ["clicked", "closed", "left"]) meetingNote("Minutes ready", "Open them", id);
  await forget();
  assert.deepEqual(standing(), [true, true, true]);
  shown[0]!.deref()!.happen("click");
  shown[1]!.deref()!.happen("closed");
  await forget();
  assert.deepEqual([standing(), opened], [[false, false, true], ["clicked"]]);
});

test("the question after a silence is asked outside the window for as long as nobody sees its card there", () => {
  const pill: string[] = [];
  let notified = 0;
  let isSeen = false;
  const { silenceNotify, placeSilenceQuestion } = createNotifications({
    desktop: {
      notifications: {
        supported: () => true,
        create: () => ({ on() {}, show: () => void notified++, close() {} }),
      },
    },
    flash: (text: string) => pill.push(text),
    hideFlash: () => pill.push("hidden"),
    isSeen: (id: string) => isSeen && id === "m",
  } as unknown as Parameters<typeof createNotifications>[0]);
  const ask = {
    title: "Still going?",
    line: "Nobody spoke.",
    keep: "Yes",
    end: "No",
    secondsLeft: 60,
    lang: "en" as const,
    id: "m",
  };
  const asked = "Still going? Nobody spoke.";
  const happened = () => [pill.splice(0), notified];

  silenceNotify("ask", ask);
  placeSilenceQuestion();
  assert.deepEqual(happened(), [[asked], 1]);
  silenceNotify("close");
  silenceNotify("close");
  placeSilenceQuestion();
  assert.deepEqual(happened(), [["hidden"], 1]);

  isSeen = true;
  silenceNotify("ask", ask);
  placeSilenceQuestion();
  assert.deepEqual(happened(), [[], 1], "its card is in sight");
  for (const seen of [false, true, false]) {
    isSeen = seen;
    placeSilenceQuestion();
    placeSilenceQuestion();
  }
  assert.deepEqual(happened(), [[asked, "hidden", asked], 2], "whoever looks away is notified once");
});

test("the pill says nothing of a meeting that the window shows", () => {
  const pill: string[] = [];
  const { meetingNote, audioNotify } = createNotifications({
    desktop: { notifications: { supported: () => false } },
    flash: (text: string) => pill.push(text),
    isSeen: (id: string) => id === "shown",
    rebuildTray() {},
  } as unknown as Parameters<typeof createNotifications>[0]);
  for (const id of ["shown", "other"]) {
    meetingNote("Weekly", `The minutes of ${id} are ready.`, id);
    audioNotify("resumed", { title: `${id} goes on` }, { id });
  }
  meetingNote("Diagnostics saved", "In Downloads.");
  meetingNote("Paused — you're on a call.", "Resume when you're back.");
  meetingNote("Long", "word ".repeat(100));
  assert.deepEqual(pill, [
    "Weekly. The minutes of other are ready.",
    "other goes on",
    "Diagnostics saved. In Downloads.",
    "Paused — you're on a call. Resume when you're back.",
    `Long.${" word".repeat(62)}…`,
  ]);
});
