import { join } from "node:path";
import { attempt } from "../../base/attempt.ts";
import type { Timer } from "../../base/clock.ts";
import { UUID } from "../../base/uuid.ts";
import { ApiError, createUnlinkStore, isPassing, type UnlinkRow } from "../../client/index.ts";
import { dmKey, type UnlinkView } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";

/** So long a press can be taken back. */
const UNDO_MS = 5000;
const RETRY_MS = 30_000;
const MOST_TRIES = 8;
const OWED_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * "Not the same decision". Its phase:
 * - undo: it can still be taken back
 * - sending
 * - queued: it waits for the connection or the session
 * - done, failed: over; a failed one may be pressed again
 */
type Unlink = UnlinkView & {
  /** As the window names it. */
  meetingId: string;
  /** On the server. */
  sid: string | null;
  /** The hash of the account that made it. */
  account: string | null;
  /** When it was first sent; 0 before. */
  at: number;
  tries: number;
  timer?: Timer;
} & Pick<UnlinkRow, "priorMeetingId" | "priorKey" | "where">;

type NewUnlink = Pick<Unlink, "meetingId" | "priorMeetingId" | "priorKey" | "where">;

const isOwed = ({ phase }: UnlinkView) => phase === "sending" || phase === "queued";

/**
 * The links to earlier decisions that people took away and the server may not know of. Each belongs to the account
 * that did it; the file keeps what is owed until that account is back.
 */
export function createUnlinks(context: WindowContext, account: () => string | null) {
  const { client, clock, slices, log, report } = context;
  const file = createUnlinkStore(join(context.folder, "server-unlinks.json"));
  const unlinks = new Map<string, Unlink>();
  /** The accounts whose owed links are in memory. The file's other rows stay as they are. */
  const loaded = new Set<string>();

  const serverIdOf = (id: string) => attempt(() => slices.minutes.serverIdOf(id)) ?? null;
  const isOld = (at: number) => at <= 0 || clock.now() - at > OWED_MS;

  function reportFailure(code: string, where: Unlink["where"], sid?: string | null): void {
    const serverId = sid && UUID.test(sid) ? sid : undefined;
    report("meeting.decision_unlink_failed", { code, where }, "warn", serverId);
  }

  /** Gives up the file's rows of accounts that didn't come back within a week. Links in memory end by themselves. */
  function dropOld(): void {
    const rows = file.read();
    const old = rows.filter(({ accountId, at }) => isOld(at) && !loaded.has(accountId));
    if (old.length === 0) return;
    for (const { where, accountId, meetingId } of old)
      reportFailure("offline", where, accountId === account() ? meetingId : null);
    file.write(rows.filter((row) => !old.includes(row)));
  }

  /** Must come before the account's first save: what an earlier run left owed would be written over. */
  function load(): void {
    const who = account();
    if (!who || loaded.has(who)) return;
    dropOld();
    loaded.add(who);
    for (const { accountId, meetingId: sid, at, ...link } of file.read()) {
      if (accountId !== who || isOld(at)) continue;
      const meetingId = slices.minutes.recordOf(sid)?.id ?? sid;
      const key = dmKey(meetingId, link.priorMeetingId, link.priorKey);
      if (!unlinks.has(key))
        unlinks.set(key, { ...link, phase: "queued", meetingId, sid, account: who, at, tries: 0 });
    }
  }

  function save(): boolean {
    load();
    const others = file.read().filter(({ accountId }) => !loaded.has(accountId));
    const ours = [...unlinks.values()].filter(isOwed).flatMap(({ account: accountId, sid, ...link }) => {
      const { priorMeetingId, priorKey, where, at } = link;
      return accountId && sid ? { accountId, meetingId: sid, priorMeetingId, priorKey, where, at } : [];
    });
    return file.write([...others, ...ours]);
  }

  function again(key: string, own: Unlink, ms: number): void {
    clock.clearTimeout(own.timer);
    own.timer = clock.setTimeout(() => void send(key), ms);
  }

  function later(key: string, own: Unlink): void {
    own.phase = "queued";
    again(key, own, RETRY_MS);
  }

  function fail(own: Unlink, code: string): void {
    own.phase = "failed";
    reportFailure(code, own.where, own.sid);
  }

  async function send(key: string): Promise<void> {
    const own = unlinks.get(key);
    if (own?.phase !== "undo" && own?.phase !== "queued") return;
    clock.clearTimeout(own.timer);
    own.sid ??= serverIdOf(own.meetingId);
    own.at ||= clock.now();
    const who = account();
    if (!own.sid || !UUID.test(own.sid)) fail(own, "other");
    else if (isOld(own.at)) fail(own, "offline");
    else if (!who) later(key, own);
    // Somebody else is here; the file keeps it for its account.
    else if (own.account && own.account !== who) return forget();
    else {
      own.account = who;
      await call(key, own, own.sid);
      // Signed out meanwhile: the file keeps it for its account.
      if (unlinks.get(key) !== own) return;
    }
    save();
    context.push();
  }

  async function call(key: string, own: Unlink, sid: string): Promise<void> {
    const { priorMeetingId, priorKey, where } = own;
    own.phase = "sending";
    save();
    context.push();
    try {
      await client.api.unlinkDecision(sid, { priorMeetingId, priorKey, where });
      if (unlinks.get(key) !== own) return;
      own.phase = "done";
      client.decisionHistory.strip(priorMeetingId, priorKey);
      log("decision-unlinked", { where });
    } catch (error) {
      if (unlinks.get(key) !== own) return;
      const status = error instanceof ApiError ? error.status : 0;
      if (!isPassing(error)) fail(own, status >= 400 ? `http_${status}` : "other");
      else if (++own.tries < MOST_TRIES) later(key, own);
      else fail(own, "offline");
    }
  }

  /** The account leaves this window. */
  function forget(): void {
    const owed = [...unlinks.values()].find(isOwed);
    if (owed && !save()) reportFailure("other", owed.where, owed.sid);
    for (const { timer } of unlinks.values()) clock.clearTimeout(timer);
    unlinks.clear();
    loaded.clear();
  }

  return {
    /** Takes a link away, for now only here. Pressed again it goes on as it is, unless it has failed. */
    add(link: NewUnlink): { key: string; phase: Unlink["phase"] } {
      const key = dmKey(link.meetingId, link.priorMeetingId, link.priorKey);
      const known = unlinks.get(key);
      if (known && known.phase !== "failed") return { key, phase: known.phase };
      // The meeting may be another device's, and known only while it is on screen.
      const sid = serverIdOf(link.meetingId);
      const own: Unlink = { ...link, phase: "undo", sid, account: account(), at: 0, tries: 0 };
      unlinks.set(key, own);
      again(key, own, UNDO_MS);
      return { key, phase: own.phase };
    },
    undo(key: string): boolean {
      const own = unlinks.get(key);
      if (own?.phase !== "undo") return false;
      clock.clearTimeout(own.timer);
      return unlinks.delete(key);
    },
    isDone: (key: string) => unlinks.get(key)?.phase === "done",
    view: (): Record<string, UnlinkView> =>
      Object.fromEntries([...unlinks].map(([key, { phase }]) => [key, { phase }])),
    /** Sends all that waits. */
    async retryAll(): Promise<void> {
      dropOld();
      load();
      const waiting = [...unlinks].filter(([, { phase }]) => phase === "queued");
      await Promise.all(waiting.map(([key]) => send(key)));
    },
    forget,
  };
}
