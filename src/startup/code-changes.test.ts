import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { crashReport, createRunState } from "../app/index.ts";
import { seconds, settle } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { recordedLog } from "../diagnostics/testing/recorded-log.ts";
import { pipeline, sound, testStore } from "../meetings/testing/test-store.ts";
import { addCodeChanges } from "./code-changes.ts";

test("new code restarts the application once a meeting has its minutes, and that counts as no crash", async (t) => {
  const folder = tempFolder(t);
  let write = (_minutes: string) => {};
  const written = new Promise<string>((done) => {
    write = done;
  });
  const { store, clock } = testStore(t, {
    summarizer: () => written,
    createLive: () => pipeline(() => "We have decided to launch the new website in March. ".repeat(5)),
  });
  const did: string[] = [];
  const build = { id: "" };
  const log = recordedLog();
  const nextRun = () =>
    createRunState({ file: join(folder, "run-state.json"), version: "1.2.0", build: () => build.id, clock });
  const marker = nextRun();
  marker.launch();
  const run = {
    ...{ clock, marker, env: {}, log: log.app, cfg: {} },
    desktop: {
      app: { facts: () => ({}), relaunch: () => did.push("relaunch"), exit: () => did.push("exit") },
    },
    noteBuild(id: string) {
      build.id = id;
    },
  };
  const parts = { store, pill: { isWriting: () => false }, pages: { folder } };
  const code = addCodeChanges(
    ...([run, parts, { busy: () => false }] as unknown as Parameters<typeof addCodeChanges>),
  );
  t.after(code.stop);

  const meeting = store.start({ lang: "en" });
  writeFileSync(join(folder, "window.js"), "newer");
  await clock.advance(seconds(60));
  store.segment(0, sound(20), 0, true, 20);
  await clock.advance(seconds(60));
  assert.ok(store.busy(), meeting.status);
  assert.deepEqual(did, []);

  write(JSON.stringify({ title: "Budget", summary: "We agreed on the budget." }));
  await store.queue;
  await settle();
  assert.equal(store.busy(), false);
  await clock.advance(seconds(31));
  assert.deepEqual(did, ["relaunch", "exit"]);
  assert.deepEqual(
    log.records.map(({ ev }) => ev),
    ["app.build", "app.stale", "app.relaunch"],
  );
  assert.equal(crashReport(nextRun().launch(), clock.now()), null);
});
