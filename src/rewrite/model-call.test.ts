import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { test } from "node:test";
import { startChatService } from "../../dev/language-model/chat-service.ts";
import { movedClock } from "../base/testing/moved-clock.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { until } from "../base/testing/until.ts";
import { viaCloud } from "./engines.ts";
import { loadSettings } from "./settings.ts";
import { aTypist } from "./testing/a-writer.ts";

const DRAFT = "teh 3 reports";

/** Answers, and writes down how it was asked. */
const modelThatTells = (file: string) =>
  [
    process.execPath,
    "-e",
    `const { PI_OFFLINE, DEEPSEEK_API_KEY } = process.env;
     require("fs").writeFileSync(${JSON.stringify(file)}, JSON.stringify({ args: process.argv, PI_OFFLINE, DEEPSEEK_API_KEY }));
     console.log("<draft>\\nThe 3 reports.\\n</draft>");`,
    "--",
  ] as const;

test("a draft goes to the one engine that was chosen", async (t) => {
  const home = tempFolder(t);
  const chat = await startChatService();
  t.after(chat.stop);
  const keyFile = join(home, ".config/saved-keys/deepseek-api-key");
  const saveKey = (key: string) => {
    mkdirSync(dirname(keyFile), { recursive: true });
    writeFileSync(keyFile, key);
  };
  const told = join(home, "told.json");
  const writer = aTypist(t, {
    home,
    env: { PATH: process.env.PATH, DEEPSEEK_API_KEY: "somebody else's" },
    hosts: { chatUrl: chat.url, codex: ["/nowhere/codex"] },
    model: modelThatTells(told),
    server: { tone: "Warm." },
  });
  const choose = (engine: string) =>
    writeFileSync(writer.file("writing.json"), JSON.stringify({ engine, noticedCloud: true }));

  choose("deepseek");
  for (const none of ["", " \n"]) {
    saveKey(none);
    assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | no_key | deepseek`);
  }
  assert.equal(chat.asked.length, 0);
  saveKey("own key\n");
  writeFileSync(writer.file("writing-style.md"), "# General\nShort.");
  assert.equal(await writer.rewriteOf(DRAFT), "The 3 reports. | replaced | deepseek");
  const { headers, body } = chat.asked[0]!;
  assert.equal(headers.authorization, "Bearer own key");
  assert.deepEqual([body.model, body.max_tokens], ["deepseek-flash", 220]);
  assert.match(
    body.messages[0]!.content,
    /<style>\nHow the writer wants to sound \(their own words\):\nWarm\.\n\n# General\nShort\.\n<\/style>/,
  );
  chat.misbehave({ body: {} });
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | rejected | rejected | deepseek`);
  chat.misbehave({ status: 500 });
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | model | deepseek`);
  assert.ok(!existsSync(told), "no other engine was asked");

  // With the saved key at hand the program would ask the larger model, and the draft would leave.
  choose("local");
  assert.equal(await writer.rewriteOf(DRAFT), "The 3 reports. | replaced | local");
  const { args, ...env } = JSON.parse(readFileSync(told, "utf8"));
  assert.deepEqual([env, args.includes("--model")], [{ PI_OFFLINE: "1" }, false]);

  rmSync(told);
  choose("codex");
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | model | codex`);
  assert.ok(!existsSync(told));
});

test("the person reads once which service gets the drafts", async (t) => {
  const writer = aTypist(t, { hosts: { codex: ["/nowhere/codex"] } });
  const notice =
    "work: Rewriting… Your draft and your style go to Codex (GPT). Change it in the menu, Writing (32000)";
  await writer.rewriteOf(DRAFT);
  assert.equal(writer.seen[1], notice);
  await writer.rewriteOf(DRAFT);
  assert.equal(writer.seen.filter((line) => line === notice).length, 1);
});

test("while the settings can't be read no draft goes anywhere, and only a new choice replaces them", async (t) => {
  const writer = aTypist(t, { hosts: { codex: ["/nowhere/codex"] } });
  const broken = '{ "engine": "local", }';
  writeFileSync(writer.file("writing.json"), broken);
  assert.equal(await writer.rewriteOf(DRAFT), `${DRAFT} | failed | model`);
  assert.equal(writer.keyReads(), 0);
  assert.equal(writer.read("writing.json"), broken);
  assert.ok(!writer.menuLabels().some((label) => label.startsWith("✓ Codex")));
  writer.press("The model on this Mac");
  assert.equal(loadSettings(writer.file("writing.json")).engine, "local");
  assert.equal(await writer.rewriteOf(DRAFT), "The 3 reports. | replaced | local");
});

test("a setting with an unknown value reads as the default", (t) => {
  const file = join(tempFolder(t), "writing.json");
  assert.equal(loadSettings(file, "deepseek").engine, "deepseek", "the choice of an earlier version");
  const cases: [saved: string, engine: string, model: string][] = [
    ['{"models":{"codex":" gpt-6/x:1 "}}', "codex", "gpt-6/x:1"],
    ['{"engine":"toString","models":{"codex":"two words"}}', "codex", "gpt-5.6-luna"],
    ['\uFEFF{"engine":"local","models":[]}', "local", "gpt-5.6-luna"],
  ];
  for (const [saved, engine, model] of cases) {
    writeFileSync(file, saved);
    const read = loadSettings(file, "deepseek");
    assert.deepEqual([read.engine, read.models.codex, read.isUnreadable], [engine, model, false], saved);
  }
});

test("a service that doesn't answer is given up", async (t) => {
  const chat = await startChatService();
  t.after(chat.stop);
  chat.misbehave({ delayMs: 60_000 });
  const clock = movedClock();
  const late = assert.rejects(viaCloud({ url: chat.url, key: "k", text: "a".repeat(3000), clock }), {
    why: "timeout",
  });
  await until(() => chat.asked.length === 1, "the request");
  assert.equal(chat.asked[0]!.body.max_tokens, 4000);
  await clock.advance(12_000);
  await late;
});
