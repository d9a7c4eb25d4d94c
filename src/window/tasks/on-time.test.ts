/*
 * Follows promises made in a meeting from suggestion to reminder to done, through the minutes,
 * Home's task list, the notifications and the server. `afterMeeting` records a meeting and opens
 * its minutes, where the suggestions stand. The tests then act on them and compare
 * `client.ontime`, which holds the tasks on this computer, with the state shown and the stored
 * minutes. `ontime.flush` sends what the server hasn't got yet, and its result tells whether that
 * worked.
 */
import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { startServer } from "../../../dev/server/start-server.ts";
import { movedClock } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";
import { until } from "../../base/testing/until.ts";
import { createReminders, type ReminderNote } from "../../reminders/index.ts";
import { meeting } from "../testing/a-meeting.ts";
import { aWindow } from "../testing/a-window.ts";

const HOUR = 3_600_000;
/** The last promise is Omar's: Sarah, whose window it is, isn't reminded of it. */
const PROMISES = [
  "Sarah will write the press release by Friday.",
  "Sarah will call the bank by Monday.",
  "Omar will call the printer by Friday.",
];
/**
 * Pieces count from 1: piece 1 is the first promise, while piece 4 finds none and gives "Point 4
 * is the budget for the coming year."
 */
const hear = (piece: number) => PROMISES[piece - 1] ?? `Point ${piece} is the budget for the coming year.`;

/** The window of somebody who has just promised two things in a meeting. */
async function afterMeeting(t: Parameters<typeof aWindow>[0], given: Parameters<typeof aWindow>[1] = {}) {
  // `given` comes last, so a test may replace `hear` as well as add options.
  const window = await aWindow(t, { hear, ...given });
  await window.signIn();
  await window.act("onboarding:finish", {});
  const { id } = await meeting(window.store);
  await window.client.ontime.refresh();
  // The suggestions are part of the open meeting's state; on another screen `items` returns an
  // empty list.
  await window.act("nav", { view: "meeting", id });
  await window.shows("the suggested reminders", (state) => state.meeting?.reminders?.items.length === 2);
  return { ...window, items: () => window.state().meeting?.reminders?.items ?? [] };
}

test("a confirmed reminder comes without the server, and its Done gets there later, once", async (t) => {
  // Both windows and both sets of reminders use this folder, which is how the second start knows
  // of what the first one left.
  const home = tempFolder(t);
  const asked: string[] = [];
  const server = await startServer({
    folder: tempFolder(t),
    // Notes each request that marks a task as done, with the status of its answer, so that a
    // repeated or refused one would show up in `asked`.
    log({ method, path, status, body }) {
      const done = method === "PATCH" && path.includes("/commitments/") && /"op":"done"/.test(String(body));
      if (done) asked.push(`done ${status}`);
    },
  });
  t.after(server.stop);

  // Starts reminders on a clock that the test can move, and collects the notifications instead of
  // showing them. It is called once for each start of the app, with the same file.
  function remind({ client }: { client: Awaited<ReturnType<typeof aWindow>>["client"] }, now: number) {
    const clock = movedClock(now);
    const notes: ReminderNote[] = [];
    const reminders = createReminders({
      ...{ clock, file: join(home, "reminders.json"), platformId: "darwin", lang: () => "ar" as const },
      notify(note) {
        notes.push(note);
        return { close() {} };
      },
      open() {},
      isRecording: () => false,
      devices: () => client.api.listDevices(),
      deviceId: () => "",
      log() {},
      report() {},
    });
    t.after(reminders.stop);
    reminders.start();
    reminders.attach(client.ontime);
    return {
      clock,
      stop: reminders.stop,
      // Waits for the notification whose title is the task's text and returns it, so that its
      // buttons can be pressed.
      async told(text: string): Promise<ReminderNote> {
        await until(() => notes.some(({ title }) => title === text), text);
        return notes.find(({ title }) => title === text)!;
      },
    };
  }

  const first = await afterMeeting(t, { home, server, lang: "ar" });
  const morning = remind(first, Date.now());
  const [report, bank] = first.items();
  const nine = Date.parse(first.state().meeting!.reminders!.quick!.tomorrowMorning);
  await first.act("commit:time", { id: report!.id, remindAt: new Date(nine).toISOString() });
  // One hour after the first, so that one reminder falls due in each of the two starts.
  await first.act("commit:time", { id: bank!.id, remindAt: new Date(nine + HOUR).toISOString() });
  assert.deepEqual(await first.act("commit:confirm"), { ok: true, result: { confirmed: 2 } });
  assert.deepEqual(first.items(), []);
  // Everything must have reached the server before the connection is cut; what is sent later can
  // then only be the "done".
  assert.equal(await first.client.ontime.flush(), true);

  let backOnline = server.control.trouble("*", { cut: "before" });
  await morning.clock.advance(nine - morning.clock.now());
  const note = await morning.told(report!.text);
  assert.match(note.body, /^مستحق الآن · من اجتماع /);
  assert.deepEqual(
    note.buttons.map(({ text }) => text),
    ["تم", "تأجيل", "إيقاف التذكير"],
  );
  // Pressed without a connection: the task is done here and in the minutes at once, while the
  // flush below returns false and the server has heard nothing.
  note.buttons[0]!.press();
  assert.equal(first.client.ontime.get(report!.id)?.status, "done");
  const { id, summary } = first.store.load(first.store.list()[0]!.id);
  const place = summary!.actionItems.findIndex(({ task }) => task === report!.text);
  assert.deepEqual(first.store.load(id).todo, { [place]: true }, "also in the minutes");
  assert.equal(await first.client.ontime.flush(), false);
  assert.deepEqual(asked, []);
  backOnline();
  await until(() => asked.length > 0, "the task that was done");
  // The first reminders and account stop before the second window takes over the same folder.
  morning.stop();
  first.account.stop();

  // The next start finds no connection, so the account can't be read.
  backOnline = server.control.trouble("*", { cut: "before" });
  const second = await aWindow(t, { home, server, lang: "ar", offline: true });
  // The clock starts half an hour after `nine`, and moving it by another half hour reaches the
  // bank's time, `nine + HOUR`.
  const later = remind(second, nine + HOUR / 2);
  await later.clock.advance(HOUR / 2);
  const { buttons } = await later.told(bank!.text);
  // A click leads to the task as soon as there is somebody to show it to.
  await second.act("commit:focus", { id: bank!.id });
  backOnline();
  await second.shows(
    "the task",
    ({ view, home: { upcoming } }) => view === "home" && upcoming?.focus === bank!.id,
  );
  buttons[0]!.press();
  await until(() => asked.length > 1, "the second task");
  assert.equal(await second.client.ontime.flush(), true);
  // Two entries, both answered with 200: the first task wasn't sent again by the second start.
  assert.deepEqual(asked, ["done 200", "done 200"]);
});

test("a task that is ticked in the minutes reminds no more, and a deleted meeting's tasks are gone", async (t) => {
  const { act, items, client, store, state, shows } = await afterMeeting(t, { trash: async () => {} });
  const { id } = store.list()[0]!;
  const { ontime } = client;
  const ids = store
    .load(id)
    .summary!.actionItems.slice(0, 2)
    .map(({ task }) => items().find(({ text }) => text === task)!.id);
  const states = () => ids.map((one) => ontime.get(one)?.status);
  // Tells whether the second task is in Home's list and whether it is among the minutes'
  // suggestions, in that order.
  const second = () => {
    const listed = state().home.upcoming!.groups.flatMap((group) => group.items);
    return [listed, items()].map((rows) => rows.some((row) => row.id === ids[1]));
  };
  // Nobody has asked to be reminded yet: what is done is no longer suggested, and what is open again is, as before.
  await act("todo", { meetingId: id, index: 1 });
  assert.deepEqual(second(), [false, false]);
  await act("todo", { meetingId: id, index: 1, on: false });
  assert.deepEqual(second(), [true, true]);
  assert.deepEqual(states(), ["proposed", "proposed"]);
  // Without a connection, too, a reminder and its task are done and open together.
  const ticked = () => store.load(id).todo?.[1] === true;
  await act("commit:done", { id: ids[1]! });
  assert.equal(ticked(), true);
  await act("commit:reopen", { id: ids[1]! });
  assert.equal(ticked(), false);
  assert.equal(second()[0], true);
  await act("commit:confirm");
  await act("todo", { meetingId: id, index: 0 });
  assert.deepEqual(states(), ["done", "scheduled"]);
  await act("todo", { meetingId: id, index: 0, on: false });
  // The first task goes back to "scheduled", not to "proposed" as the second did above, because it
  // had been confirmed before it was ticked.
  assert.deepEqual(states(), ["scheduled", "scheduled"]);
  assert.equal(await ontime.flush(), true);

  await act("meeting:delete", { meetingId: id });
  await shows("Home without its tasks", ({ home }) => {
    const shown = home.upcoming?.groups.flatMap((group) => group.items) ?? [];
    return ontime.list().length === 0 && shown.length === 0;
  });
});

test("of the suggested reminders those with a time ahead are ticked, and the person's own choice counts", async (t) => {
  const reported: object[] = [];
  const { act, items, state, client, store } = await afterMeeting(t, {
    report: (event, fields) => void (event === "reminder.confirmed" && reported.push(fields!)),
  });
  const [first, second] = items();
  assert.deepEqual([first!.checked, second!.checked], [true, true]);
  await act("commit:check", { id: first!.id, on: false });
  assert.deepEqual(
    items().map(({ checked }) => checked),
    [false, true],
  );
  // What stands in the page's fields counts, too.
  const typed = "2030-03-01T09:00";
  // The field's value has no time zone and is read as local time; the task keeps it in UTC, hence
  // the conversion in the check. Only the ticked suggestion is confirmed, so the other one stays
  // in the list.
  await act("commit:confirm", { times: { [second!.id]: typed } });
  const { status, remindAt } = client.ontime.get(second!.id)!;
  assert.deepEqual([status, remindAt], ["scheduled", new Date(typed).toISOString()]);
  assert.deepEqual(
    items().map(({ id }) => id),
    [first!.id],
  );
  assert.deepEqual(reported, [
    { commitmentId: second!.id, via: "strip", edited: true, windowType: "deadline" },
  ]);

  // The medicine's form stands in Home's list, also while another meeting is recorded.
  store.start({ lang: "en" });
  await act("commit:add:open", { kind: "health" });
  assert.deepEqual([state().view, state().home.upcoming?.adding], ["home", "health"]);
});

test("the buttons of Home's task list do what they say, and the next person to sign in sees none of its tasks", async (t) => {
  const added: string[] = [];
  const { act, state, client, signIn, shows, server, told } = await aWindow(t, {
    reminders: { notifications: () => "denied", createdHere: (id) => void added.push(id) },
    openTranscript: async () => "no such file",
  });
  assert.equal(state().home.upcoming, undefined, "a guest has no reminders");
  await signIn();
  await act("onboarding:finish", {});
  await client.ontime.refresh();
  const list = () => state().home.upcoming!;
  const rows = () => list().groups.flatMap(({ items }) => items);

  // The action itself succeeds but its result says no: text made of white space adds no task.
  assert.deepEqual(await act("commit:add", { text: " \n " }), { ok: true, result: { ok: false } });
  await act("commit:add", { text: "Call  the bank" });
  await act("commit:add", { text: "Write the report", when: "2030-03-01T09:00" });
  // A year of six digits, something that is no date, and a time in the past are all refused.
  for (const when of ["202709-01-01T09:30", "?", "2020-03-01T09:00"])
    assert.deepEqual(await act("commit:add", { text: "Late", when }), { ok: false, error: "bad_time" }, when);
  // None of the refused times left a row: there are the two tasks added before, and `createdHere`
  // ran for one of them.
  assert.deepEqual([rows().length, added.length, list().notif], [2, 1, "denied"]);

  // The server's ids arrive while a form is open.
  const id = rows().find(({ text }) => text === "Call the bank")!.id;
  await act("commit:resched:open", { id });
  // A new task first has an id that starts with "local-", and the server's id replaces it later.
  // The open form has to move to the new id by itself.
  await shows("the server's ids", () => rows().every((row) => !row.id.startsWith("local-")));
  // Found by its text, because the id changes. The two spaces typed above have become one.
  const bank = () => rows().find(({ text }) => text === "Call the bank")!;
  assert.equal(list().resched, bank().id);
  // `id` is still the local one and still leads to the task: the refusal is "bad_request" for the
  // missing time, not the "not_found" that an unknown id gets further down.
  assert.deepEqual(await act("commit:reschedule", { id }), { ok: false, error: "bad_request" });
  assert.ok(state().notice, "what is wrong with the time");
  await act("commit:reschedule", { id, when: "2030-03-01T10:00" });
  assert.equal(state().notice, null, "the time is right now");
  assert.deepEqual(
    [bank().status, bank().bell, bank().at, list().resched],
    ["scheduled", "on", new Date("2030-03-01T10:00").toISOString(), null],
  );

  await act("commit:mute", { id });
  assert.deepEqual([bank().bell, list().toast], ["stopped", { kind: "stopped", id: bank().id }]);
  await act("commit:toast:undo");
  assert.deepEqual([bank().bell, list().toast], ["on", null]);

  // Starts from another screen, so that the focus has to bring the person to Home and not merely
  // mark the row.
  await act("nav", { view: "settings" });
  await act("commit:focus", { id });
  assert.deepEqual([state().view, list().focus, list().seq], ["home", bank().id, 1]);
  await act("commit:done", { id });
  assert.deepEqual([bank().status, list().focus], ["done", null]);
  await act("commit:focus", { id: "gone" });
  assert.equal(state().notice?.text, "This reminder no longer exists.");
  assert.deepEqual(await act("commit:done", { id: "gone" }), { ok: false, error: "not_found" });

  server.control.trouble("PATCH /v1/me/settings", { status: 503, times: 1 });
  assert.deepEqual(await act("settings:ontime", { enabled: false }), { ok: true, result: { ok: false } });
  // After the failed save the reminders still count as on, and the failure is shown beside them.
  // The next save that works clears it.
  assert.deepEqual([list().off, list().offFailed], [false, true]);
  await act("settings:ontime", { quietStart: "21:00" });
  const { quietStart, failed } = state().settings.ontime!;
  assert.deepEqual([quietStart, failed], ["21:00", null]);

  // A mail that does what was promised.
  const { id: offer } = client.ontime.add({ text: "Send the offer", kind: "send" });
  // The task has to be known to the server before a draft can be asked for by its id.
  await client.ontime.flush();
  server.control.trouble("POST /v1/commitments/:id/draft", { status: 503, times: 1 });
  await act("commit:draft", { id: offer });
  assert.equal(state().otDraft?.status, "error");
  await act("commit:draft", { id: offer });
  await act("commit:draft:copy");
  assert.deepEqual([state().otDraft?.status, state().otDraft?.copied], ["ready", true]);
  await act("commit:draft:mail");
  const mail = "Send the offer\n\nSend the offer\n\nSarah Haddad";
  // The same text is copied twice: once by the copy button and once by the mail button, which also
  // opens a mail with the subject filled in.
  assert.equal(told.filter((event) => event === `copy ${mail}`).length, 2);
  assert.ok(told.some((event) => event.startsWith("open mailto:?subject=Send%20the%20offer&body=")));

  await act("signout");
  await signIn("omar@quorvane.example", "Omar Said");
  await client.ontime.refresh();
  // `rows` can't read a list that isn't there yet, and an empty one proves something only once it
  // is Omar's own.
  await shows("his own list", ({ home }) => home.upcoming !== undefined);
  assert.deepEqual([state().otDraft, rows(), list().focus], [undefined, [], null]);
});

test("a task that is done on Home is ticked in the minutes, also in the person's own file", async (t) => {
  const { act, store, items, state } = await afterMeeting(t);
  // Taken while the minutes are open, since `items` is empty once Home is shown.
  const { id, text } = items()[0]!;
  await act("nav", { view: "home" });
  await act("commit:done", { id });
  // Reads the exported file anew each time. It may be written after the action has resolved, so
  // the checks wait for its content.
  const minutes = () => {
    const { exportDir = "" } = store.load(store.list()[0]!.id);
    return readFileSync(join(exportDir, "Minutes.md"), "utf8");
  };
  await until(() => minutes().includes(`- [x] ${text}`), `the tick, not ${minutes()}`);
  assert.equal(state().view, "home");
  await act("commit:reopen", { id });
  await until(() => minutes().includes(`- [ ] ${text}`), "the tick taken back");
});
