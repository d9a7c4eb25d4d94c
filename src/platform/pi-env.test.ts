import assert from "node:assert/strict";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { test } from "node:test";
import { tempFolder } from "../base/testing/temp-folder.ts";
import { createPi } from "../minutes/index.ts";
import { createPiEnv } from "./pi-env.ts";

const KEYS = ["ANTHROPIC_API_KEY", "OPENAI_API_KEY", "DEEPSEEK_API_KEY", "TRIPO_API_KEY"];

test("a text for the model of this computer can't reach a cloud account, unless the owner saved its key", async (t) => {
  const home = tempFolder(t);
  let release = false;
  const piEnv = createPiEnv({
    env: { ...Object.fromEntries(KEYS.map((name) => [name, "secret"])), PATH: "/usr/bin", MINE: "1" },
    home: () => home,
    release: () => release,
    ownerFolder: "/owner",
  });
  const program = join(home, "pi.mjs");
  writeFileSync(program, "console.log(JSON.stringify([process.env, process.argv.slice(2)]))");
  const ask = createPi({ program: [process.execPath, program], environment: piEnv });
  const seen = async () => {
    const [env, args] = JSON.parse(await ask("system", "prompt"));
    const keys = KEYS.filter((name) => name in env).map((name) => `${name}=${env[name]}`);
    return [env.PATH, env.PI_OFFLINE, keys.join(), args.includes("deepseek/deepseek-flash"), env.MINE];
  };
  const tools = "/opt/homebrew/bin:/usr/local/bin:/usr/bin";
  assert.deepEqual(await seen(), [tools, "1", "", false, "1"]);

  mkdirSync(join(home, ".config/saved-keys"), { recursive: true });
  writeFileSync(join(home, ".config/saved-keys/deepseek-api-key"), " saved\n");
  assert.deepEqual(await seen(), [tools, undefined, "DEEPSEEK_API_KEY=saved", true, "1"]);
  release = true;
  assert.deepEqual(await seen(), ["/usr/bin", "1", "", false, "1"]);
});
