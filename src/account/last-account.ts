import { rmSync } from "node:fs";
import { atomicWrite } from "../base/atomic-write.ts";
import { attempt } from "../base/attempt.ts";
import { readJson } from "../base/read-json.ts";
import { accountIn, type Me } from "../client/index.ts";
import type { ServerRecord } from "./server-settings.ts";

/**
 * The account as the server last gave it, for the window alone: its owner finds their meetings there without a
 * connection, too. What may leave this computer is never judged by it.
 */
export function createLastAccount(file: string, settings: ServerRecord) {
  let held: Me | null | undefined;

  return {
    note(me: Me): void {
      held = me;
      attempt(() => atomicWrite(file, JSON.stringify(me), { mode: 0o600 }));
    },
    get(): Me | null {
      if (held === undefined) held = accountIn(readJson(file)) ?? null;
      const { account, guest } = settings.get();
      return held && held.user.id === (account ?? guest) ? held : null;
    },
    forget(): void {
      held = null;
      attempt(() => rmSync(file, { force: true }));
    },
  };
}
