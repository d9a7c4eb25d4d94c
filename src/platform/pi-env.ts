import { readFileSync } from "node:fs";
import { join } from "node:path";
import { attempt } from "../base/attempt.ts";

export type PiEnv = {
  env: NodeJS.ProcessEnv;
  /** The owner keeps a key for the larger model. */
  cloud: boolean;
};

type PiEnvDeps = {
  env: NodeJS.ProcessEnv;
  home(): string;
  release(): boolean;
  /** Where the `pi` program and its own folder lie. */
  ownerFolder: string;
};

const KEY_FILE = ".config/saved-keys/deepseek-api-key";

/**
 * The environment of the owner's language model, which a release never starts. None of the keys that other programs keep in
 * the environment gets into it: with one, a text meant for the model of this computer would go to a cloud account. Read
 * afresh for each call, since the owner may save the key meanwhile.
 */
export function createPiEnv({ env: given, home, release, ownerFolder }: PiEnvDeps): () => PiEnv {
  return () => {
    const {
      ANTHROPIC_API_KEY: _anthropic,
      OPENAI_API_KEY: _openai,
      DEEPSEEK_API_KEY: _deepseek,
      TRIPO_API_KEY: _tripo,
      PI_OFFLINE: _offline,
      ...kept
    } = given;
    const own = !release();
    const key = own && attempt(() => readFileSync(join(home(), KEY_FILE), "utf8").trim());
    const env: NodeJS.ProcessEnv = {
      ...kept,
      // An application that the Dock has started finds none of the tools that a terminal does.
      ...(own && { PATH: `/opt/homebrew/bin:/usr/local/bin:${kept.PATH ?? ""}` }),
      PI_CODING_AGENT_DIR: join(ownerFolder, "agent-dir"),
      PI_SKIP_VERSION_CHECK: "1",
      PI_TELEMETRY: "0",
      ...(key ? { DEEPSEEK_API_KEY: key } : { PI_OFFLINE: "1" }),
    };
    return { env, cloud: Boolean(key) };
  };
}
