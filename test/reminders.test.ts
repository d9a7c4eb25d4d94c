import assert from "node:assert/strict";
import { test } from "node:test";
import { startServer } from "../dev/server/start-server.ts";
import { localDay, localTime } from "../src/base/local-time.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";
import { openApplication, shows } from "./application.ts";
import { hurryingClock } from "./hurrying-clock.ts";

test("a task that fell due while the computer slept is told at its wake, and leads into the window", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  let sleptMs = 0;
  const awake = hurryingClock();
  t.after(awake.stop);
  const clock = { ...awake, now: () => awake.now() + sleptMs };
  const { account, hand, page, told, windows } = await openApplication(t, { server, clock });
  await account.signIn("apple");
  const window = await page("window");
  await window.run(`ui.send("onboarding:finish", {})`);
  const inAnHour = clock.now() + 3_600_000;
  const when = `${localDay(inAnHour)}T${localTime(inAnHour)}`;
  await window.run(`ui.send("commit:add", ${JSON.stringify({ text: "Call the bank", when })})`);
  const { ontime } = account.client()!;
  await until(() => ontime.list().length > 0 && ontime.hasSettings(), "the new task, and what may remind");
  windows("window")[0]!.window.close();
  await until(() => windows("window").length === 0, "the closed window");

  server.control.trouble("*", { cut: "before" });
  assert.deepEqual(told("Call the bank"), []);
  sleptMs = 2 * 3_600_000;
  hand.happen("resume");
  // Without a line it waits a moment for the account's list.
  await awake.hurry(20_000);
  await until(() => told("Call the bank").length > 0, "the reminder");
  const [note] = told("Call the bank");
  assert.equal(note!.body, "Due now");
  note!.click();
  await shows(await page("window"), "Snooze");
});
