import { atomicWrite } from "../../base/atomic-write.ts";
import type { Clock } from "../../base/clock.ts";
import { isRecord } from "../../base/is-record.ts";
import type { LogEvent } from "../../base/log.ts";
import { readJson } from "../../base/read-json.ts";
import { singleFlight } from "../../base/single-flight.ts";
import { createTurns } from "../../base/turns.ts";
import type { LinkRelation } from "../../record/index.ts";
import type { Me } from "../api/account-shapes.ts";
import type { Api } from "../api/api.ts";
import { codeOf } from "../api/api-error.ts";
import type { ActionDecision } from "../api/followup-endpoints.ts";
import { thisSession } from "../api/this-session.ts";
import { isPassing } from "./passing-failure.ts";

/** What a person does to a meeting with one tap, and what each change carries. */
export type Changes = {
  feedback: { itemId: string; verdict: "up" | "down"; reason?: string };
  undoFeedback: { itemId: string };
  asked: { itemId: string; asked: boolean };
  resolveAction: { actionId: string; decision: ActionDecision; edits?: ActionEdits };
  todo: { index: number; done: boolean };
  link: { source: string; relation: LinkRelation };
  remove: { reason?: "discard" };
};
export type ActionEdits = { owner?: string | null; due?: string | null };

/** `sid` is its id on the server, `mid` the one here. Changes wait for the return of the account that is named. */
type ChangedMeeting = { sid: string; mid: string; user?: string | undefined };

/** A change that the server has not heard of. */
type ChangeRow = {
  [Op in keyof Changes]: ChangedMeeting & { op: Op; args: Changes[Op]; at: number };
}[keyof Changes];

type ChangeResult =
  | { ok: true; item: unknown }
  /** It is kept, and goes when the server can be reached. */
  | { ok: false; queued: true }
  | { ok: false; error: string };

export type Replay = { sent: number; dropped: number; left: number };

type Calls = Pick<
  Api,
  "putFeedback" | "deleteFeedback" | "setAsked" | "resolveAction" | "setTodo" | "answerLink" | "deleteMeeting"
>;
const CALLS: { [Op in keyof Changes]: (api: Calls, sid: string, args: Changes[Op]) => Promise<unknown> } = {
  feedback: (api, sid, { itemId, ...feedback }) => api.putFeedback(sid, itemId, feedback),
  undoFeedback: (api, sid, { itemId }) => api.deleteFeedback(sid, itemId),
  asked: (api, sid, { itemId, asked }) => api.setAsked(sid, itemId, asked),
  resolveAction: (api, sid, { actionId, decision, edits }) =>
    api.resolveAction(sid, actionId, decision, edits),
  todo: (api, sid, { index, done }) => api.setTodo(sid, index, done),
  link: (api, sid, { source, relation }) => api.answerLink(sid, source, relation),
  remove: (api, sid, { reason }) =>
    api.deleteMeeting(sid, reason).catch((error) => {
      if (codeOf(error) !== "not_found") throw error;
    }),
};

type SmallChangesDeps = {
  api: Calls & Pick<Api, "generation">;
  getMe(): Me | null;
  clock: Pick<Clock, "now">;
  log: LogEvent;
  file: string;
};

export type SmallChanges = ReturnType<typeof createSmallChanges>;

/** Sends small changes at once, or keeps them until the server can be reached. They arrive in the order they were made. */
export function createSmallChanges({ api, getMe, clock, log, file }: SmallChangesDeps) {
  const inTurn = createTurns();
  /** Changes of this run whose first try is still to come: a replay leaves them to it. */
  const own = new Set<string>();

  function rows(): ChangeRow[] {
    const saved = readJson(file);
    return Array.isArray(saved) ? (saved.filter(isRecord) as ChangeRow[]) : [];
  }

  /** Answers why the file couldn't be written. */
  function write(next: ChangeRow[]): { code: string } | undefined {
    try {
      atomicWrite(file, JSON.stringify(next), { mode: 0o600 });
      return undefined;
    } catch (error) {
      return { code: (error as NodeJS.ErrnoException).code ?? "write_failed" };
    }
  }

  /** A row that this version doesn't know counts as sent. */
  async function send(row: ChangeRow): Promise<unknown> {
    if (!Object.hasOwn(CALLS, row.op)) return undefined;
    return CALLS[row.op](api, row.sid, row.args as never);
  }

  const isOurs = ({ user }: ChangeRow) => !user || user === getMe()?.user.id;

  /** `isKept`: the row stands in the file, and stays there until the server has spoken. */
  async function change(row: ChangeRow, isKept: boolean): Promise<ChangeResult> {
    const later: ChangeResult = isKept ? { ok: false, queued: true } : { ok: false, error: "internal" };
    // Whoever made it may have left before its turn came.
    if (!isOurs(row)) return later;
    // What was done to this meeting earlier must not arrive later and undo this.
    const isBehind = () => {
      const waiting = rows();
      const at = indexOf(waiting, row);
      return waiting.some(({ mid }, i) => mid === row.mid && (at < 0 || i < at));
    };
    if (isBehind()) await flush();
    if (isBehind()) return later;
    let result: ChangeResult;
    try {
      result = { ok: true, item: await thisSession(api)(() => send(row)) };
    } catch (error) {
      if (mayGoLater(row, error)) return later;
      result = { ok: false, error: codeOf(error) };
    }
    if (isKept) take(row);
    return result;
  }

  /** Takes a row out of the file. Answers how many are left, or why it couldn't be written. */
  function take(row: ChangeRow): { left: number } | { code: string } {
    const before = rows();
    const at = indexOf(before, row);
    const rest = at < 0 ? before : before.toSpliced(at, 1);
    const failed = write(rest);
    if (failed) log("outbox-write-failed", failed);
    return failed ?? { left: rest.length };
  }

  async function replay(): Promise<Replay> {
    const inSession = thisSession(api);
    const counts = { sent: 0, dropped: 0 };
    for (;;) {
      const waiting = rows();
      const row = waiting.find((one) => isOurs(one) && !own.has(JSON.stringify(one)));
      if (!row || !getMe()) return { ...counts, left: waiting.length };
      try {
        await inSession(() => send(row));
        counts.sent++;
      } catch (error) {
        const code = codeOf(error);
        if (mayGoLater(row, error)) {
          log("outbox-wait", { code });
          return { ...counts, left: rows().length };
        }
        log("outbox-drop", { op: row.op, code });
        counts.dropped++;
      }
      if ("code" in take(row)) return { ...counts, left: rows().length };
    }
  }
  const flush = singleFlight(replay, (running) => running!);

  return {
    /** It is written down first: a line that swallows everything would keep it in memory for half a minute. */
    async act<Op extends keyof Changes>(
      op: Op,
      meeting: ChangedMeeting,
      args: Changes[Op],
      /** What must be over before the server may hear of it. */
      after?: Promise<unknown>,
    ): Promise<ChangeResult> {
      const waiting = rows();
      // No two rows are alike, so each can be found by what it is.
      const at = Math.max(clock.now(), ...waiting.map((row) => (row.at || 0) + 1));
      const row = { op, ...meeting, args, at } as ChangeRow;
      const text = JSON.stringify(row);
      own.add(text);
      const failed = write([...waiting, row]);
      if (failed) log("outbox-write-failed", failed);
      if (after) await after;
      try {
        return await inTurn(() => change(row, !failed));
      } finally {
        own.delete(text);
      }
    },
    flush,
    rows,
    clear: () => void write([]),
  };
}

function mayGoLater({ op }: ChangeRow, error: unknown): boolean {
  const code = codeOf(error);
  // A meeting that was deleted while signed out must not come back with the account.
  const isDeletion = op === "remove" && code === "unauthorized";
  return isPassing(error) || code === "session_changed" || isDeletion;
}

/** Found by what it is, not by its place: the outbox may have been emptied and filled anew meanwhile. */
function indexOf(rows: ChangeRow[], wanted: ChangeRow): number {
  const text = JSON.stringify(wanted);
  return rows.findIndex((row) => JSON.stringify(row) === text);
}
