import type { ServerResponse } from "node:http";
import type { Clock } from "../../src/base/clock.ts";
import { OpenReply, type PersonCall } from "./route.ts";
import type { Store, StoredMeeting } from "./store.ts";

const COMMENT_MS = 20_000;

type Stream = {
  userId: string;
  /** Only this meeting; absent: everything of the account. */
  meeting?: { id: string; tell(): void };
  send(event: string | undefined, data: unknown): void;
  close(): void;
};

export type Changes = ReturnType<typeof createChanges>;

/** Keeps what has changed, and tells everyone who waits for it: event streams and calls that are held back. */
export function createChanges({ store, clock }: { store: Store; clock: Clock }) {
  const streams = new Set<Stream>();
  const waiting = new Set<{ id: string; go: () => void }>();
  let events = 0;

  function tellAccount(userIds: string[], event: string, data: unknown): void {
    for (const stream of streams)
      if (!stream.meeting && userIds.includes(stream.userId)) stream.send(event, data);
  }

  /** `begin` gets the stream once it is open. */
  function open({ person, session, headers }: PersonCall, begin: (stream: Stream) => void): OpenReply {
    return new OpenReply((response: ServerResponse) => {
      response.writeHead(200, {
        "content-type": "text/event-stream",
        "cache-control": "no-store",
        "x-request-id": String(headers["x-request-id"] ?? ""),
      });
      response.write(": open\n\n");
      const stream: Stream = {
        userId: person.user.id,
        send(event, data) {
          const name = event ? `event: ${event}\n` : "";
          response.write(`id: ${clock.now()}-${++events}\n${name}data: ${JSON.stringify(data)}\n\n`);
        },
        close: () => void response.end(),
      };
      const comments = clock.setInterval(() => response.write(": still here\n\n"), COMMENT_MS);
      const expiry = clock.setTimeout(stream.close, session.expiresAt - clock.now());
      response.on("close", () => {
        clock.clearInterval(comments);
        clock.clearTimeout(expiry);
        streams.delete(stream);
      });
      streams.add(stream);
      begin(stream);
    });
  }

  return {
    /** Call it after each change of a meeting, before the answer. */
    meetingChanged(meeting: StoredMeeting, wasStatus = meeting.status): void {
      meeting.rev++;
      meeting.held.changedAt = clock.now();
      store.saveMeeting(meeting);
      const { id, rev, status, deletedAt, held } = meeting;
      const readers = store.accounts.people
        .filter(({ user }) => held.shares.some(({ email }) => email === user.email))
        .map(({ user }) => user.id);
      const everyone = [held.owner, ...readers];
      const [isLive, isOther] = [status === "recording", status !== wasStatus];
      if (isLive || isOther)
        tellAccount([held.owner], "live.changed", { id, live: isLive, rev, paused: held.paused === true });
      if (!isLive || isOther)
        tellAccount(everyone, "meeting.changed", { id, rev, deleted: Boolean(deletedAt) });
      for (const stream of streams) if (stream.meeting?.id === id) stream.meeting.tell();
      for (const call of [...waiting]) if (call.id === id) call.go();
    },
    tellAccount,

    accountStream: (call: PersonCall) => open(call, () => {}),
    /** `tell` says how the meeting stands: at once, and after each change. */
    meetingStream(call: PersonCall, id: string, tell: (send: Stream["send"]) => void): OpenReply {
      return open(call, (stream) => {
        stream.meeting = { id, tell: () => tell(stream.send) };
        stream.meeting.tell();
      });
    },

    /** Returns once the meeting has grown past the revision, at the latest when the wait is over. */
    async newsOf(meeting: StoredMeeting, { query, signal }: PersonCall): Promise<void> {
      const [waitMs, rev] = [Number(query.wait) * 1000, Number(query.rev ?? 0)];
      if (!(waitMs > 0) || meeting.rev > rev) return;
      await new Promise<void>((resolve) => {
        const call = { id: meeting.id, go: () => meeting.rev > rev && over() };
        const over = () => {
          waiting.delete(call);
          clock.clearTimeout(timer);
          resolve();
        };
        const timer = clock.setTimeout(over, waitMs);
        signal.addEventListener("abort", over, { once: true });
        waiting.add(call);
      });
    },

    closeStreams(): void {
      for (const stream of streams) stream.close();
    },
  };
}
