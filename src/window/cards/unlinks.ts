import { join } from "node:path";
import { attempt } from "../../base/attempt.ts";
import type { Timer } from "../../base/clock.ts";
import { UUID } from "../../base/uuid.ts";
import { ApiError, createUnlinkStore, isPassing, type UnlinkRow } from "../../client/index.ts";
import { dmKey, type UnlinkView } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";

/** For so long a press can be taken back. */
const UNDO_MS = 5000;
const RETRY_MS = 30_000;
const MOST_TRIES = 8;
/** What the server could not be told for a week is given up. */
const OWED_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * "Not the same decision". Its phase:
 * - undo: it can still be taken back
 * - sending
 * - queued: it waits for the connection or the session
 * - done, failed: over; a failed one may be pressed again
 */
type Unlink = UnlinkView & {
  /** The meeting's id in the window. */
  meetingId: string;
  /** The meeting's id on the server. */
  sid: string | null;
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
  /** The account whose links these are: what an earlier run left owed has been read from the file. */
  let owner: string | null = null;

  const serverIdOf = (id: string) => attempt(() => slices.minutes.serverIdOf(id)) ?? null;
  const isOld = (at: number) => clock.now() - at > OWED_MS;

  function reportFailure(code: string, where: Unlink["where"], sid?: string | null): void {
    const serverId = sid && UUID.test(sid) ? sid : undefined;
    report("meeting.decision_unlink_failed", { code, where }, "warn", serverId);
  }

  /**
   * Takes up what the account owes, before anything is saved over it. What was owed for a week is given up. False
   * while nobody is signed in.
   */
  function load(): boolean {
    const who = account();
    if (!who || who === owner) return who !== null;
    owner = who;
    const rows = file.read();
    const old = rows.filter(({ at }) => isOld(at));
    for (const { where, accountId, meetingId } of old)
      reportFailure("offline", where, accountId === who ? meetingId : null);
    const due = rows.filter((row) => !old.includes(row));
    if (old.length > 0) file.write(due);
    for (const { accountId, meetingId: sid, at, ...link } of due) {
      const meetingId = slices.minutes.recordOf(sid)?.id ?? sid;
      const key = dmKey(meetingId, link.priorMeetingId, link.priorKey);
      if (accountId === who && !unlinks.has(key))
        unlinks.set(key, { ...link, phase: "queued", meetingId, sid, at, tries: 0 });
    }
    return true;
  }

  function save(): boolean {
    const others = file.read().filter(({ accountId }) => accountId !== owner);
    const ours = [...unlinks.values()].filter(isOwed).flatMap(({ sid, ...link }) => {
      const { priorMeetingId, priorKey, where, at } = link;
      return owner && sid ? { accountId: owner, meetingId: sid, priorMeetingId, priorKey, where, at } : [];
    });
    return file.write([...others, ...ours]);
  }

  function sendIn(key: string, own: Unlink, ms: number): void {
    clock.clearTimeout(own.timer);
    own.timer = clock.setTimeout(() => void send(key), ms);
  }

  function queue(key: string, own: Unlink): void {
    own.phase = "queued";
    sendIn(key, own, RETRY_MS);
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
    if (!own.sid || !UUID.test(own.sid)) fail(own, "other");
    else if (isOld(own.at)) fail(own, "offline");
    else if (!load()) queue(key, own);
    else {
      await call(key, own, own.sid);
      // The person has signed out meanwhile: the file keeps the link for their account.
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
      else if (++own.tries < MOST_TRIES) queue(key, own);
      else fail(own, "offline");
    }
  }

  /** The account leaves this window. */
  function forget(): void {
    const owed = [...unlinks.values()].find(isOwed);
    if (owed && !save()) reportFailure("other", owed.where, owed.sid);
    for (const { timer } of unlinks.values()) clock.clearTimeout(timer);
    unlinks.clear();
    owner = null;
  }

  return {
    /** Takes a link away, for now only here. Pressed again it goes on as it is, unless it has failed. */
    add(link: NewUnlink): { key: string; phase: Unlink["phase"] } {
      const key = dmKey(link.meetingId, link.priorMeetingId, link.priorKey);
      const known = unlinks.get(key);
      if (known && known.phase !== "failed") return { key, phase: known.phase };
      // The meeting may be another device's, and known only while it is on screen.
      const sid = serverIdOf(link.meetingId);
      const own: Unlink = { ...link, phase: "undo", sid, at: 0, tries: 0 };
      unlinks.set(key, own);
      sendIn(key, own, UNDO_MS);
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
      load();
      const waiting = [...unlinks].filter(([, { phase }]) => phase === "queued");
      await Promise.all(waiting.map(([key]) => send(key)));
    },
    forget,
  };
}
