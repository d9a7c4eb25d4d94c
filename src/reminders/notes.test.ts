import assert from "node:assert/strict";
import { test } from "node:test";
import { aComputer, task } from "./testing/a-computer.ts";

const monday = { meetingStartedAt: new Date(2026, 10, 2, 10).toISOString() };

for (const { name, more, lang, platformId, reads } of [
  {
    name: "a task of a meeting",
    more: monday,
    reads: ["bank", "Due now · from Monday's meeting"],
  },
  {
    name: "a task about health, which a notification must not name, in Arabic",
    more: { kind: "health", ...monday },
    lang: "ar",
    platformId: "darwin",
    reads: ["لديك تذكير من «كافو»", "افتح التطبيق لعرض التفاصيل.", "تم", "تأجيل", "إيقاف التذكير"],
  },
  {
    name: "a mail to write, on a Mac",
    more: { kind: "send" },
    platformId: "darwin",
    reads: ["bank", "Due now", "Done", "Snooze", "Open draft"],
  },
] as const)
  test(`a reminder says what is due: ${name}`, async (t) => {
    const { notes, until } = await aComputer(t, {
      tasks: [task("bank", "10:00", more)],
      ...(lang && { lang }),
      ...(platformId && { platformId }),
    });
    await until("10:00");
    const [{ title, body, buttons }] = notes as [(typeof notes)[0]];
    assert.deepEqual([title, body, ...buttons.map(({ text }) => text)], reads);
  });

test("a click on a notification leads to the task, to its draft or to the list", async (t) => {
  const { notes, told, until } = await aComputer(t, {
    tasks: [task("bank", "10:00", { kind: "send" }), task("call", "10:00")],
    rules: { maxPerDay: 1 },
    platformId: "darwin",
  });
  await until("10:00");
  notes[0]!.click();
  notes[0]!.buttons[2]!.press();
  notes[1]!.click();
  assert.deepEqual(told.slice(2), ["open bank item", "open bank draft", "open null upcoming"]);
});
