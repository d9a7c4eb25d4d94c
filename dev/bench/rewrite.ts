import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { systemClock } from "../../src/base/clock.ts";
import { until } from "../../src/base/testing/until.ts";
import { viaCloud } from "../../src/rewrite/engines.ts";
import { buildSystem } from "../../src/rewrite/prompt.ts";
import { aWriter } from "../../src/rewrite/testing/a-writer.ts";
import { programOf } from "../build/program-of.ts";
import type { Order } from "../companion/scripted-program.ts";
import { startChatService } from "../language-model/chat-service.ts";

const REWRITES = 50;
const ENGINE_MS = 500;
const DRAFT = "teh report is late, i will send it on the 3rd";

const chat = await startChatService();
chat.misbehave({ delayMs: ENGINE_MS });
const ends: (() => unknown)[] = [chat.stop];
let child: ChildProcess;
const writer = aWriter(
  { after: (run) => void ends.unshift(run) },
  {
    hosts: { chatUrl: chat.url },
    companion() {
      const [command, ...args] = programOf(new URL("../companion/scripted-program.ts", import.meta.url));
      child = spawn(command, args, { stdio: ["pipe", "pipe", "inherit", "ipc"] });
      return child;
    },
  },
);
const keyFile = join(writer.home, ".config/saved-keys/deepseek-api-key");
mkdirSync(dirname(keyFile), { recursive: true });
writeFileSync(keyFile, "key");
writeFileSync(writer.file("writing.json"), '{"engine":"deepseek"}');
writer.start();

async function rewriteMs(): Promise<number> {
  const runs = writer.runs().length;
  const startedAt = performance.now();
  child.send({ field: { value: DRAFT }, tap: true } satisfies Order);
  let wroteAt = Number.NaN;
  const look = (text: string) => {
    if (text.includes('"wrote"')) wroteAt = performance.now();
  };
  child.stdout!.on("data", look);
  await until(() => writer.runs().length > runs, "a rewrite");
  child.stdout!.off("data", look);
  if (writer.runs().at(-1)?.outcome !== "replaced") throw new Error("A rewrite failed.");
  return wroteAt - startedAt;
}

async function straightMs(): Promise<number> {
  const startedAt = performance.now();
  await viaCloud({ url: chat.url, key: "key", text: DRAFT, system: buildSystem(), clock: systemClock });
  return performance.now() - startedAt;
}

child!.send({});
await once(child!, "message");
let [rewritten, straight] = [0, 0];
// In turns, so that whatever else the machine does weighs on both.
for (let i = 0; i < REWRITES; i++) {
  straight += await straightMs();
  rewritten += await rewriteMs();
}
const each = (ms: number) => `${(ms / REWRITES).toFixed(0)} ms`;
console.log(
  `  ${REWRITES} rewrites, from the second tap to the written field: ${each(rewritten)} each, ${(rewritten / straight).toFixed(3)} times the engine's own ${each(straight)} (goal 1.05)`,
);
for (const end of ends) end();
