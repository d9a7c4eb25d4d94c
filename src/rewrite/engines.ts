import type { Clock } from "../base/clock.ts";
import { isRecord } from "../base/is-record.ts";
import type { Summarizer } from "../minutes/index.ts";
import { type CodexCall, viaCodex } from "./codex.ts";
import { noModel, timedOut } from "./fix.ts";
import { buildSystem, userPrompt } from "./prompt.ts";
import { CLOUD_MODEL, CODEX_MODEL, type EngineName } from "./settings.ts";

/** The programs and services behind the engines. */
export type EngineHosts = {
  codex: CodexCall["program"];
  /** The address of the chat-completions service. */
  chatUrl: string;
};

export const ENGINE_HOSTS: EngineHosts = { codex: ["codex"], chatUrl: "https://api.deepseek.com" };

type EngineCall = {
  engine: EngineName;
  model: string;
  system: string;
  /** The draft. */
  text: string;
  /** The person's own key for the cloud engine. */
  key?: string | undefined;
  local?: Summarizer;
  hosts: EngineHosts;
  env: NodeJS.ProcessEnv;
  clock: Clock;
};

const LOCAL_MS = 30_000;

/**
 * Has the engine that the owner chose rewrite a draft; a release asks the server instead. Whatever is wrong with the
 * engine, no other gets to see the draft.
 */
export async function runEngine({ engine, key, local, hosts, ...call }: EngineCall): Promise<string> {
  const { system, text } = call;
  if (engine === "deepseek") {
    if (!key) throw Object.assign(new Error("no key"), { why: "no_key" });
    return viaCloud({ ...call, key, url: hosts.chatUrl });
  }
  if (engine === "local") {
    if (!local) throw noModel();
    return local(system, userPrompt(text), LOCAL_MS);
  }
  return viaCodex({ ...call, program: hosts.codex, model: call.model || CODEX_MODEL });
}

type CloudCall = {
  url: string;
  key: string;
  text: string;
  system?: string;
  model?: string;
  clock: Clock;
  timeoutMs?: number;
};

export async function viaCloud(call: CloudCall): Promise<string> {
  const { url, key, text, system = buildSystem(), model, clock, timeoutMs = 12_000 } = call;
  const late = new AbortController();
  const timer = clock.setTimeout(() => late.abort(timedOut()), timeoutMs);
  try {
    const response = await fetch(`${url}/chat/completions`, {
      method: "POST",
      signal: late.signal,
      // The draft goes to the one service that was chosen, not to wherever that may point.
      redirect: "manual",
      headers: { "content-type": "application/json", authorization: `Bearer ${key}` },
      body: JSON.stringify({
        model: model || CLOUD_MODEL,
        max_tokens: Math.min(4000, Math.ceil(1.5 * text.length) + 200),
        temperature: 0.2,
        thinking: { type: "disabled" },
        messages: [
          { role: "system", content: system },
          { role: "user", content: userPrompt(text) },
        ],
      }),
    });
    if (!response.ok) throw new Error(`http_${response.status}`);
    return contentOf(await response.json());
  } finally {
    clock.clearTimeout(timer);
  }
}

/** Empty when anything on the way to it is missing. */
function contentOf(answer: unknown): string {
  const choices = isRecord(answer) ? answer.choices : undefined;
  const choice: unknown = Array.isArray(choices) ? choices[0] : undefined;
  const message = isRecord(choice) ? choice.message : undefined;
  const content = isRecord(message) ? message.content : undefined;
  return typeof content === "string" ? content : "";
}
