import assert from "node:assert/strict";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { test } from "node:test";
import { testSpeech } from "../../dev/speech/for-tests.ts";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { wavOf } from "../base/wav.ts";
import { createLanguageRules } from "./language-rules.ts";
import { createOwnerTools } from "./owner-tools.ts";

test("whisper's detect pass tells the language, unless one is locked; without the program it is the primary one", async (t) => {
  const home = tempFolder(t);
  const file = join(home, "piece.wav");
  writeFileSync(file, wavOf(new Uint8Array(64_000)));
  const { cli, modelEn, modelAr } = await testSpeech();
  const rules = createLanguageRules({ env: {}, home });
  const logged: unknown[] = [];
  const log = ({ raw, lang }: Record<string, unknown>) => logged.push([raw, lang]);
  const tools = createOwnerTools({ rules, env: { HOME: home }, home, log, whisperCli: cli });
  assert.equal(await tools.detectOnly(file, modelEn), "en");
  assert.equal(await tools.detectOnly(file, modelAr), "ar");
  const without = createOwnerTools({ rules, env: {}, home, log, whisperCli: join(home, "missing") });
  assert.equal(await without.detectOnly(file, modelEn), "ar");
  rules.setLang("en");
  assert.equal(await without.detectOnly(file, modelAr), "en");
  assert.deepEqual(logged, [
    ["en", "en"],
    ["ar", "ar"],
    [undefined, "ar"],
  ]);
});

test("a detect pass that hangs is ended, and the piece counts as the primary language", async (t) => {
  const home = tempFolder(t);
  const whisperCli = join(home, "hangs");
  writeFileSync(whisperCli, `#!/bin/sh\necho $$ > "${home}/pid"\nexec sleep 600\n`, { mode: 0o755 });
  const rules = createLanguageRules({ env: {}, home });
  const tools = createOwnerTools({ rules, env: {}, home, log() {}, whisperCli, detectMs: 1000 });
  assert.equal(await tools.detectOnly("piece.wav", "model"), "ar");
  const pid = Number(readFileSync(join(home, "pid"), "utf8"));
  assert.throws(() => process.kill(pid, 0), { code: "ESRCH" });
});

test("OpenWhispr's bridge is asked with its token, and again with a model when it has none selected", async (t) => {
  const home = tempFolder(t);
  const asked: unknown[] = [];
  const bridge = createServer(async (request, response) => {
    const body = JSON.parse(await text(request));
    asked.push([request.url, request.headers.authorization, body]);
    const unselected = { error: { message: "No local transcription model is selected." } };
    const broken = { error: { message: "The model is damaged" } };
    const fails = body.model ? body.language === "en" && broken : unselected;
    response.statusCode = fails ? 409 : 200;
    response.end(JSON.stringify(fails || { data: { text: " صباح\n الخير " } }));
  }).listen(0, "127.0.0.1");
  t.after(() => bridge.close());
  await new Promise((done) => bridge.once("listening", done));

  const tools = createOwnerTools({
    rules: createLanguageRules({ env: {}, home }),
    env: {},
    home,
    log() {},
  });
  await assert.rejects(tools.cohereLang("a.wav", "tr"), { message: "language tr not supported by Cohere" });
  await assert.rejects(tools.cohereLang("a.wav", "ar"), { code: "ENOENT" });
  mkdirSync(join(home, ".openwhispr"));
  const { port } = bridge.address() as AddressInfo;
  writeFileSync(join(home, ".openwhispr/cli-bridge.json"), JSON.stringify({ port, token: "secret" }));
  assert.deepEqual(await tools.cohereLang("a.wav", "ar"), { lang: "ar", text: "صباح الخير" });
  await assert.rejects(tools.cohereLang("a.wav", "en"), { message: "The model is damaged" });

  const request = (body: object) => ["/v1/transcribe", "Bearer secret", { path: "a.wav", ...body }];
  const model = "cohere-transcribe-03-2026";
  assert.deepEqual(asked, [
    request({ language: "ar" }),
    request({ language: "ar", model }),
    request({ language: "en" }),
    request({ language: "en", model }),
  ]);
});
