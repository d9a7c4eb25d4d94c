import { serverRecord } from "../account/index.ts";
import { ApiError, type Me } from "../client/index.ts";
import { createAnalytics } from "../diagnostics/index.ts";
import type { Run } from "./run.ts";

/**
 * Counts for the maker what people use, unless they have switched that off. Each event waits until it is known which
 * account it belongs to, and leaves under that one alone.
 */
export function addAnalytics(run: Run) {
  const { account, diag } = run;
  const settings = serverRecord(run.cfg, run.saveCfg);
  const { deviceId, firstRun } = settings.get();
  const analytics = createAnalytics({
    emit: diag.emit,
    dropQueued: diag.dropWhere,
    store: {
      get: () => settings.get().analytics,
      set: (change) => settings.set("analytics", { ...settings.get().analytics, ...change }),
    },
    clock: run.clock,
    async patch(off) {
      const client = account.client();
      if (!client?.api.signedIn) throw new ApiError("signed_out");
      const me = await client.api.updateMe({ analyticsOff: off });
      // If the client kept the account as it was, its next change would look like a choice made on another device.
      if (me) client.setMe(me);
    },
    lang: run.lang,
    existingInstall: Boolean(deviceId || firstRun?.homeShown || firstRun?.startPressed),
  });
  return {
    ...analytics,
    start() {
      if (account.isOn()) analytics.firstOpen();
    },
    stop: analytics.quit,
    accountRead(me: Me): void {
      if (analytics.accountIs(me)) {
        // The waiting events are stamped with their owner before any of them may leave.
        diag.persist();
        diag.holdAnalytics(false);
      }
      analytics.followAccount(me);
    },
    signedOut(): void {
      diag.holdAnalytics(true);
      analytics.signedOut();
    },
  };
}

export type AnalyticsPart = ReturnType<typeof addAnalytics>;
