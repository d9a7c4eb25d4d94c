import assert from "node:assert/strict";
import { readdirSync, writeFileSync } from "node:fs";
import { test } from "node:test";
import { settle } from "../base/testing/moved-clock.ts";
import { commitmentsIn } from "../client/answers/commitment.ts";
import { aComputer, at, task } from "./testing/a-computer.ts";

type Computer = Awaited<ReturnType<typeof aComputer>>;
type Day = {
  name: string;
  tasks: object[];
  rules?: object;
  goes(computer: Computer): Promise<unknown>;
  told: string[];
};

const until = (time: string, day = 3) => ({
  window: { type: "deadline", endAt: at(time, day).toISOString() },
});
const exact = { window: { type: "exact" } };
const MISSED = "Reminders due while the computer was off:";

const DAYS: Day[] = [
  {
    name: "reminders come at their times, and a stopped one, another person's and a suggested one don't",
    tasks: [
      task("bank", "10:30"),
      task("report", "10:00"),
      task("stopped", "10:00", { reminderOff: true }),
      task("omar", "10:00", { ownerKind: "other" }),
      task("suggested", "10:00", { status: "proposed" }),
    ],
    goes: ({ until }) => until("12:00"),
    told: ["10:00 report", "10:30 bank"],
  },
  {
    name: "a reminder that fell due while the computer slept for a short time comes at once",
    tasks: [task("bank", "10:00")],
    goes: ({ sleepUntil }) => sleepUntil("12:00"),
    told: ["12:00 bank"],
  },
  {
    name: "a task that was done on another device while this computer slept doesn't remind",
    tasks: [task("bank", "10:00"), task("report", "10:00")],
    async goes({ sleepUntil, until, server }) {
      server.tasks = [task("bank", "10:00", { status: "done", rev: 2 }), task("report", "10:00")];
      await sleepUntil("12:00");
      await until("13:00");
    },
    told: ["12:00 report"],
  },
  {
    name: "a task that was done elsewhere doesn't remind, though the connection comes back only seconds after the sleep",
    tasks: [task("bank", "10:00"), task("report", "10:00")],
    async goes({ sleepUntil, until, server, store, clock }) {
      server.tasks = [task("bank", "10:00", { status: "done", rev: 2 }), task("report", "10:00")];
      server.isAway = true;
      await sleepUntil("12:00");
      await clock.advance(5000);
      server.isAway = false;
      await store.refresh();
      await until("13:00");
    },
    told: ["12:00 report"],
  },
  {
    name: "reminders wait no more than a moment for a server that doesn't answer after a sleep",
    tasks: [task("bank", "10:00")],
    async goes({ sleepUntil, until, server }) {
      server.isAway = true;
      await sleepUntil("11:59");
      await until("12:01");
    },
    told: ["11:59 bank"],
  },
  {
    name: "after a long sleep a task that can still be done reminds, and the others are counted in one line",
    tasks: [
      task("bank", "10:00"),
      task("call", "10:00", until("11:00")),
      task("report", "10:00", until("20:00")),
    ],
    async goes({ sleepUntil, until }) {
      await sleepUntil("17:00");
      await until("20:00");
    },
    told: ["17:00 report", `17:00 ${MISSED} 2`],
  },
  {
    name: "a recording holds reminders until it ends, even past the end of their window",
    tasks: [task("bank", "10:00"), task("call", "10:00", until("10:30"))],
    async goes({ record, until }) {
      await record(true);
      await until("11:01");
      await record(false);
    },
    told: ["11:01 bank", "11:01 call"],
  },
  {
    name: "a reminder that a whole day's recording held was not missed",
    tasks: [task("bank", "08:00")],
    async goes({ record, until }) {
      await record(true);
      await until("17:00");
      await record(false);
    },
    told: ["17:00 bank"],
  },
  {
    name: "quiet hours put off all reminders but those with an exact time, and none is missed",
    tasks: [
      task("bank", "22:30", until("23:59")),
      task("call", "23:30", exact),
      task("report", "03:00", { day: 4 }),
    ],
    goes: ({ until }) => until("12:00", 4),
    told: ["23:30 call", "07:00 bank", "07:00 report"],
  },
  {
    name: "reminders beyond the day's number become one line, and the next day counts anew",
    tasks: [
      ...["one", "two", "three", "four"].map((id) => task(id, "10:00")),
      task("tomorrow", "10:00", { day: 4 }),
    ],
    rules: { maxPerDay: 2 },
    goes: ({ until }) => until("12:00", 4),
    told: ["10:00 one", "10:00 two", "10:00 More reminders today: 2", "10:00 tomorrow"],
  },
  {
    name: "the line of further reminders counts each one as it falls due",
    tasks: [task("one", "10:00"), task("two", "11:00"), task("three", "12:00")],
    rules: { maxPerDay: 1 },
    goes: ({ until }) => until("12:00", 4),
    told: ["10:00 one", "11:00 More reminders today: 1", "12:00 More reminders today: 2"],
  },
  {
    name: "the day's tasks come as one line when work begins, or when the meeting in its way is over",
    tasks: [
      task("overdue", "10:00", { day: 2, reminderOff: true }),
      task("today", "23:00", { status: "proposed" }),
      task("tomorrow", "10:00", { day: 4, reminderOff: true }),
    ],
    rules: { digest: true, workStart: "09:30" },
    async goes({ record, until }) {
      await until("09:20");
      await record(true);
      await until("10:10");
      await record(false);
      await until("12:00");
      // A Friday is no working day here.
      await until("12:00", 6);
    },
    told: ["10:10 Today's tasks: 2", "09:30 Today's tasks: 3", "09:30 Today's tasks: 3"],
  },
];

for (const { name, goes, told, ...given } of DAYS)
  test(name, async (t) => {
    const computer = await aComputer(t, given);
    await goes(computer);
    assert.deepEqual(computer.told, told);
  });

test("after a sign-in nothing reminds before the account's settings are known", async (t) => {
  const { server, store, told } = await aComputer(t, { isAway: true });
  const tasks = [task("bank", "07:00")];
  store.merge(commitmentsIn(tasks));
  await settle();
  Object.assign(server, { isAway: false, tasks, settings: { enabled: false } });
  await store.refresh();
  await settle();
  assert.deepEqual(told, []);
});

test("a task with a new time reminds again; a time that has been dealt with never does", async (t) => {
  const { server, store, told, until } = await aComputer(t, {
    tasks: [task("bank", "10:00"), task("call", "11:00")],
  });
  server.isAway = true;
  await until("10:10");
  store.act("bank", "snooze", { remindAt: at("10:30").toISOString() });
  store.act("call", "mute");
  await until("11:30");
  store.act("call", "unmute");
  await until("12:00");
  assert.deepEqual(told, ["10:00 bank", "10:30 bank"]);
});

test("a phone that hasn't been seen for weeks silences nothing", async (t) => {
  for (const [lastSeenAt, told] of [
    [at("08:00", 1).toISOString(), "10:00 bank (silent)"],
    [undefined, "10:00 bank (silent)"],
    ["2026-10-01", "10:00 bank"],
  ] as const) {
    const devices = ["macOS", { platform: "iOS", ...(lastSeenAt && { lastSeenAt }) }];
    const computer = await aComputer(t, { tasks: [task("bank", "10:00")], devices });
    await computer.until("10:00");
    assert.deepEqual(computer.told, [told]);
  }
});

test("with reminders switched off no task reminds; switched on again, only those still ahead", async (t) => {
  const { store, events, told, until } = await aComputer(t, {
    tasks: [task("bank", "10:00"), task("call", "12:00")],
  });
  await store.setSettings({ enabled: false });
  await until("11:00");
  await store.setSettings({ enabled: true });
  await until("13:00");
  assert.deepEqual(told, ["12:00 call"]);
  assert.ok(events.includes("reminders-past-skipped"));
});

test("a task added for soon reminds aloud here, and its Done reaches the server once", async (t) => {
  const computer = await aComputer(t, { platformId: "darwin", devices: ["macOS", "iOS"] });
  const { server, store, reminders, notes, told, until } = computer;
  for (const [text, time] of [
    ["Call the bank", "08:20"],
    ["Write the report", "09:30"],
  ] as const)
    reminders.createdHere(store.add({ text, remindAt: at(time).toISOString() }).id);
  await until("08:21");
  server.isAway = true;
  notes.at(-1)!.buttons[0]!.press();
  await until("08:40");
  server.isAway = false;
  await until("10:00");
  // The phone rings for what was added long before.
  assert.deepEqual(told, ["08:20 Call the bank", "closed Call the bank", "09:30 Write the report (silent)"]);
  assert.deepEqual(server.sent, [
    "add Call the bank",
    "add Write the report",
    "fired added-1 aloud",
    "done added-1",
    "fired added-2 silently",
  ]);
});

test("the plan outlives the application, and a broken one is made anew from the tasks on this computer", async (t) => {
  const first = await aComputer(t, { tasks: [task("bank", "10:00"), task("call", "07:00")] });
  assert.deepEqual(first.told, ["07:30 call"]);
  first.reminders.stop();
  first.store.stop();

  // The server is away, and nobody knows who is signed in.
  const second = await aComputer(t, { folder: first.folder, isAway: true });
  await second.until("10:00");
  assert.deepEqual(second.told, ["10:00 bank"]);
  second.reminders.stop();
  second.store.stop();

  writeFileSync(first.file, "{");
  const third = await aComputer(t, { folder: first.folder, isAway: true });
  await third.until("10:00");
  assert.ok(third.told.includes("10:00 bank"));
  assert.equal(readdirSync(first.folder).filter((name) => name.includes("corrupt")).length, 1);
});
