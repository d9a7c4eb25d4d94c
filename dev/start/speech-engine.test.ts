import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { settleSpeechEngine } from "./speech-engine.ts";

test("the real model listens where it is here or wanted, else a small one does, and nothing is fetched unasked", async (t) => {
  const folder = tempFolder(t);
  writeFileSync(join(folder, "model.bin"), "");
  const [bare, debian] = [join(folder, "bare"), join(folder, "debian")];
  for (const programs of [bare, debian]) mkdirSync(programs);
  writeFileSync(join(debian, "pocketsphinx_continuous"), "");
  type Case = [where: string, model: string, wantsReal: boolean];
  const cases: [Case, said: RegExp, server: RegExp, download: string | undefined][] = [
    [[debian, "model.bin", false], /^Speech: the real model/, /^built$/, undefined],
    [[debian, "none", true], /now downloads .*1\.6 GB/, /^built$/, undefined],
    [[debian, "none", false], /pocketsphinx.*--real-speech$/, /listening/, "0"],
    [[bare, "none", false], /none here.*--real-speech$/, /^$/, "0"],
  ];
  for (const [[PATH, model, wantsReal], said, server, download] of cases) {
    const env: NodeJS.ProcessEnv = { PATH };
    const text = await settleSpeechEngine({
      env,
      wantsReal,
      paths: { bin: join(folder, "none"), model: join(folder, model), vad: "" },
      server: async () => "built",
    });
    assert.match(text, said);
    assert.match(env.QUORVEL_WHISPER_SERVER ?? "", server);
    assert.equal(env.QUORVEL_ENGINE_DOWNLOAD, download);
  }
});
