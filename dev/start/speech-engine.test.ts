import assert from "node:assert/strict";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../../src/base/testing/temp-folder.ts";
import { settleSpeechEngine } from "./speech-engine.ts";

test("the real model listens where it is or can be had, and nothing is fetched unasked", async (t) => {
  const folder = tempFolder(t);
  writeFileSync(join(folder, "pocketsphinx_continuous"), "");
  writeFileSync(join(folder, "model.bin"), "");
  type Case = { model: string; mayFetch: boolean; hub: "answers" | "refuses" | "is away"; builds?: boolean };
  const cases: [Case, said: RegExp, asked: boolean, server: RegExp, download: string | undefined][] = [
    [
      { model: "model.bin", mayFetch: false, hub: "is away" },
      /^Speech: the real model/,
      false,
      /^built$/,
      undefined,
    ],
    [{ model: "none", mayFetch: true, hub: "answers" }, /1\.6 GB.*--stand-in$/, true, /^built$/, undefined],
    [{ model: "none", mayFetch: true, hub: "refuses" }, /pocketsphinx/, true, /listening/, "0"],
    [{ model: "none", mayFetch: true, hub: "is away" }, /pocketsphinx/, true, /listening/, "0"],
    [{ model: "none", mayFetch: false, hub: "answers" }, /pocketsphinx/, false, /listening/, "0"],
    [
      { model: "none", mayFetch: true, hub: "answers", builds: false },
      /pocketsphinx/,
      true,
      /listening/,
      "0",
    ],
  ];
  for (const [{ model, mayFetch, hub, builds = true }, said, isAsked, server, download] of cases) {
    const env: NodeJS.ProcessEnv = { PATH: folder };
    const asked: string[] = [];
    const text = await settleSpeechEngine({
      env,
      mayFetch,
      paths: { bin: join(folder, "none"), model: join(folder, model), vad: "" },
      server: async () => {
        if (!builds) throw new Error("no compiler");
        return "built";
      },
      fetch: (async (url: string) => {
        asked.push(url);
        if (hub === "is away") throw new Error("no route");
        return new Response(null, { status: hub === "answers" ? 200 : 403 });
      }) as typeof fetch,
    });
    assert.match(text, said);
    assert.equal(asked.length, isAsked ? 1 : 0, text);
    assert.match(env.QUORVEL_WHISPER_SERVER ?? "", server);
    assert.equal(env.QUORVEL_ENGINE_DOWNLOAD, download);
  }
});
