import assert from "node:assert/strict";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { startDictation } from "../../dev/dictation/start-dictation.ts";
import { movedClock, seconds } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { ended } from "../meetings/testing/ended.ts";
import { createPlatform } from "../platform/index.ts";
import { aMeeting, aPiece } from "../record/testing/a-meeting.ts";
import type { Run } from "./run.ts";
import { makeSpeech } from "./speech.ts";
import { makeStore } from "./store.ts";
import { addVaults } from "./vaults.ts";

const SAYING = "We launch in March and Sara writes the whole plan until Monday, said Omar today";

/** The store and the vaults of one setup, whose home holds all that an owner may have. */
async function setup(t: { after(run: () => unknown): void }, isRelease: boolean) {
  const home = tempFolder(t);
  const dictation = await startDictation({ home });
  t.after(() => dictation.stop());
  const clock = movedClock(new Date(2026, 10, 3, 9).getTime());
  const env = { HOME: home, QUORVEL_LIVE_COHERE: "1", QUORVEL_FINAL_PASS_MS: "60000" };
  const platform = createPlatform("linux", { process: Object.create(process, { env: { value: env } }) });
  const brain = join(home, "brain");
  mkdirSync(brain);
  const told: string[] = [];
  const cfg: Partial<Run["cfg"]> = { meetingsDir: join(home, "Documents/Meetings") };
  const log = { log: (ev: string) => told.push(ev), warn: (ev: string) => told.push(ev), error() {} };
  const run = {
    ...{ env, clock, cfg, log, meetingsRoot: join(brain, "meetings") },
    ...{ platform: { ...platform, release: () => isRelease }, notes: { DIR: brain, note() {} } },
    ...{ desktop: { app: { facts: () => ({ temporary: home }) } }, diag: { emit() {} } },
    ...{ account: {}, saveCfg: () => told.push("settings saved") },
  } as unknown as Run;
  const model = { answer: async () => {} };
  const summarizer = async () => {
    await model.answer();
    return JSON.stringify({ title: "Launch", summary: "It launches.", tags: ["kite"] });
  };
  const store = makeStore(run, { speech: makeSpeech(run), summarizer });
  const notifications = { meetingNote: (title: string, body: string) => told.push(title, body) };
  const vaults = addVaults(run, { store, notifications } as unknown as Parameters<typeof addVaults>[1]);
  t.after(() => vaults.stop?.());
  t.after(() => store.close());
  return { home, store, clock, cfg, told, dictation, vaults, model };
}

async function finish({ store }: Awaited<ReturnType<typeof setup>>, id = "2026-11-03-0900") {
  const meeting = aMeeting({
    id,
    status: "transcribing",
    elapsed: 60,
    segments: [aPiece({ lines: [{ t: 0, text: SAYING }] })],
  });
  mkdirSync(join(store.dir(meeting.id), "segments"), { recursive: true });
  store.save(meeting);
  store.enqueue(meeting, null);
  await ended(store);
  return meeting;
}

test("the owner's setup keeps vaults and notes of its meetings; a release writes none and asks nobody", async (t) => {
  for (const isRelease of [false, true]) {
    const made = await setup(t, isRelease);
    const { summary } = await finish(made);
    assert.equal(summary?.title, "Launch");
    assert.equal(made.dictation.notes.length, isRelease ? 0 : 1);
    assert.equal(made.dictation.asked.length > 0, !isRelease);
    const inDocuments = readdirSync(join(made.home, "Documents")).sort();
    assert.deepEqual(inDocuments, isRelease ? ["Meetings"] : ["Meetings", "Orrin Work Vault"]);
    assert.equal(made.vaults.tray !== undefined, !isRelease);
  }
});

test("every vault is built once, a while after the start, and again on demand", async (t) => {
  const made = await setup(t, false);
  const { store, told, clock, cfg, vaults, home } = made;
  const hooks = store.vault;
  store.vault = {};
  await finish(made);
  store.vault = hooks;
  vaults.start?.();
  await clock.advance(seconds(24));
  assert.deepEqual(told.includes("settings saved"), false);
  await clock.advance(seconds(1));
  await until(() => told.includes("vaults.built"), "the vaults");
  assert.deepEqual([cfg.vaultsBuilt, cfg.graphWoven], [true, 1]);
  assert.match(told.at(-1)!, /, 1 written to your vaults/);
  assert.match(readFileSync(join(home, "Documents/Orrin Work Vault/Home.md"), "utf8"), /Topics\/kite/);

  told.splice(0);
  vaults.start?.();
  await clock.advance(seconds(60));
  assert.equal(told.length, 0);
  vaults.tray?.dev()[0]?.click();
  await until(() => told.includes("Obsidian vaults ready"), "the vaults once more");
  assert.ok(existsSync(join(home, "Documents/Orrin Work Vault/Meetings")));
});

test("somebody without a meeting hears nothing of vaults", async (t) => {
  const { vaults, clock, told } = await setup(t, false);
  vaults.start?.();
  await clock.advance(seconds(25));
  await until(() => told.includes("vaults.built"), "the empty vaults");
  assert.deepEqual(told, ["settings saved", "vaults.built"]);
});

test("a meeting deleted while the model ties the others to topics leaves the vault at once", async (t) => {
  const made = await setup(t, false);
  const { store, home, vaults, model, told } = made;
  const { id } = await finish(made);
  await finish(made, "2026-11-03-1000");
  const front = join(home, "Documents/Orrin Work Vault/Home.md");
  const counts = (meetings: number) => () =>
    existsSync(front) && readFileSync(front, "utf8").includes(`**${meetings}** meetings`);
  await until(counts(2), "the vault");
  let answer = () => {};
  const isAsked = new Promise<void>((asked) => {
    model.answer = () => {
      asked();
      return new Promise((resolve) => {
        answer = resolve;
      });
    };
  });
  vaults.tray?.dev()[0]?.click();
  await isAsked;
  await store.remove(id, async (folder) => rmSync(folder, { recursive: true }));
  await until(counts(1), "the vault without it");
  assert.equal(told.includes("vaults.built"), false);
  answer();
  await until(() => told.includes("vaults.built"), "the end of the build");
});
