import { readFileSync, rmSync } from "node:fs";
import { atomicWrite } from "../../base/atomic-write.ts";
import { attempt } from "../../base/attempt.ts";
import { isRecord } from "../../base/is-record.ts";
import type { Desktop } from "../../desktop/index.ts";
import { sameServer, storedOrigin } from "../hosts/hosts.ts";

/** `expiresAt` is only kept: a token is refreshed when the server refuses it. */
export type TokenPair = { accessToken: string; refreshToken: string; expiresAt?: number };

type TokenStoreDeps = {
  file: string;
  keyStore: Desktop["keyStore"];
  /** The server that this run talks to: another one's tokens are never sent to it. */
  origin: string | undefined;
};

export type TokenStore = ReturnType<typeof createTokenStore>;

/**
 * The sign-in of this run. It outlives the run only where the system can encrypt it: it is never written in plain
 * text. A file that can't be read or belongs to another server is deleted, and the run starts signed out.
 */
export function createTokenStore({ file, keyStore, origin }: TokenStoreDeps) {
  /** Undefined until the file was read. */
  let current: TokenPair | null | undefined;

  const persistent = () => attempt(() => keyStore.available()) === true;

  function load(): TokenPair | null {
    if (!persistent()) return null;
    const sealed = attempt(() => readFileSync(file));
    const saved = sealed && attempt(() => JSON.parse(keyStore.decrypt(sealed)) as unknown);
    if (isPair(saved) && (!origin || !saved.origin || sameServer(saved.origin, origin)))
      return onlyTokens(saved);
    remove();
    return null;
  }

  function remove(): void {
    attempt(() => rmSync(file, { force: true }));
  }

  return {
    /** Whether the sign-in survives a restart. */
    persistent,
    get(): TokenPair | null {
      if (current === undefined) current = load();
      return current && { ...current };
    },
    set(pair: TokenPair): void {
      if (!isPair(pair)) throw new TypeError("not a token pair");
      current = onlyTokens(pair);
      if (!persistent()) return;
      const saved = { ...current, ...(origin && { origin: storedOrigin(origin) }) };
      // What can't be written still serves this run.
      attempt(() => atomicWrite(file, keyStore.encrypt(JSON.stringify(saved)), { mode: 0o600 }));
    },
    clear(): void {
      current = null;
      remove();
    },
  };
}

function isPair(value: unknown): value is TokenPair & { origin?: string } {
  if (!isRecord(value)) return false;
  const { accessToken, refreshToken } = value;
  return (
    typeof accessToken === "string" &&
    accessToken !== "" &&
    typeof refreshToken === "string" &&
    refreshToken !== ""
  );
}

function onlyTokens({ accessToken, refreshToken, expiresAt }: TokenPair): TokenPair {
  return { accessToken, refreshToken, ...(expiresAt ? { expiresAt } : {}) };
}
