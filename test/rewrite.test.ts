import assert from "node:assert/strict";
import { test } from "node:test";
import { startServer } from "../dev/server/start-server.ts";
import { systemClock } from "../src/base/clock.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";
import { inProcessCompanion } from "../src/rewrite/testing/in-process-companion.ts";
import { openApplication, shows } from "./application.ts";

test("two taps of Right Shift rewrite a field, as the person has told the account", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  t.after(server.stop);
  const field = { value: "شكرن يا عمر, لاكن teh report is late 😀", selectionStart: 0, selectionEnd: 0 };
  const cues: string[] = [];
  let companion: ReturnType<typeof inProcessCompanion> | undefined;
  const { account, cfg, page, windows } = await openApplication(t, {
    server,
    lang: "ar",
    platform: {
      spawnShiftHelper() {
        companion = inProcessCompanion(systemClock, () => field);
        return companion.child;
      },
      cue: (kind) => void cues.push(kind),
    },
  });
  await account.signIn("apple");
  await account.act("tone:save", { tone: "Warm." });
  assert.equal(cfg.server.tone, "Warm.");

  companion!.doubleTap();
  await until(() => field.value === "شكرًا يا عمر, لكن the report is late 😀", "the rewrite");
  await shows(await page("notice"), "تم الاستبدال. للتراجع اضغط Ctrl+Z");
  assert.deepEqual(cues, ["start", "done"]);
  assert.ok(!windows("notice").some(({ window }) => window.isFocused()), "the field keeps the keyboard");

  await account.signOut();
  await until(() => cfg.server.tone === "", "the end of the account's words here");
});
