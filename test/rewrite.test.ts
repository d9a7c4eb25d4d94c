import assert from "node:assert/strict";
import { test } from "node:test";
import { startServer } from "../dev/server/start-server.ts";
import { systemClock } from "../src/base/clock.ts";
import { tempFolder } from "../src/base/testing/temp-folder.ts";
import { until } from "../src/base/testing/until.ts";
import { inProcessCompanion } from "../src/rewrite/testing/in-process-companion.ts";
import { openApplication } from "./application.ts";

test("two taps of Right Shift rewrite a field, as the person has told the account", async (t) => {
  const server = await startServer({ folder: tempFolder(t) });
  const field = { value: "شكرن يا عمر, لاكن teh report is late 😀", selectionStart: 0, selectionEnd: 0 };
  const cues: string[] = [];
  let companion: ReturnType<typeof inProcessCompanion> | undefined;
  const { account, cfg, hand } = await openApplication(t, {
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
  // Once the application has ended, which would otherwise go on asking.
  t.after(server.stop);
  const pill = () => hand.windows().find(({ file }) => file.endsWith("/notice.html"));
  await until(() => pill() !== undefined, "the page of the notice");
  const { page, isFocused } = pill()!.window;
  // Each line shows for two seconds only, which a busy machine may miss.
  await page.run(`new MutationObserver(() => (window.said = (window.said ?? "") + document.body.innerText))
    .observe(document.body, { childList: true, subtree: true, attributes: true })`);
  await account.signIn("apple");
  await account.act("tone:save", { tone: "Warm." });
  assert.equal(cfg.server.tone, "Warm.");

  companion!.doubleTap();
  await until(() => field.value === "شكرًا يا عمر, لكن the report is late 😀", "the rewrite");
  await until(() => cues.length === 2, "its end");
  assert.deepEqual(cues, ["start", "done"]);
  assert.equal(isFocused(), false, "the field keeps the keyboard");
  const end = Date.now() + 30_000;
  for (let said = ""; !said.includes("تم الاستبدال. للتراجع اضغط Ctrl+Z"); ) {
    assert.ok(Date.now() < end, said);
    // Without the marks that keep the keys together.
    said = String(await page.run("window.said")).replace(/[\u2066-\u2069]/g, "");
  }

  await account.signOut();
  await until(() => cfg.server.tone === "", "the end of the account's words here");
});
