import { randomUUID } from "node:crypto";
import type { Commitment, CommitmentCreate, CommitmentPatch } from "../../src/client/index.ts";
import { changed, OPS } from "../../src/client/ontime/local-change.ts";
import { snoozeDefault } from "../../src/client/ontime/times.ts";
import type { Changes } from "./changes.ts";
import { isFor } from "./lists.ts";
import { once } from "./once.ts";
import { type PersonCall, Refusal, type Routes } from "./route.ts";
import type { Person, Store, StoredMeeting } from "./store.ts";

type CommitmentsDeps = { store: Pick<Store, "meetings">; changes: Changes; now(): number };

export type Commitments = ReturnType<typeof createCommitments>;

/** What people owe, with its reminders: found in minutes, or added by hand. */
export function createCommitments({ store, changes, now }: CommitmentsDeps) {
  /** A task of the minutes is done there, too. */
  function tickMinutes({ meetingId, text, status }: Commitment): void {
    const meeting = meetingId ? store.meetings.get(meetingId) : undefined;
    const index = meeting?.summary?.actionItems?.findIndex(({ task }) => task === text) ?? -1;
    if (!meeting || index < 0) return;
    meeting.todo = { ...meeting.todo, [index]: status === "done" };
    changes.meetingChanged(meeting);
  }

  function put(person: Person, item: Commitment): Commitment {
    const kept = { ...item, rev: item.rev + 1, updatedAt: new Date(now()).toISOString() };
    const place = person.commitments.findIndex(({ id }) => id === item.id);
    person.commitments.splice(place < 0 ? person.commitments.length : place, place < 0 ? 0 : 1, kept);
    const { id, rev } = kept;
    changes.tellAccount([person.user.id], "commitment.changed", { type: "commitment.changed", id, rev });
    return kept;
  }

  function known(person: Person, id: string | undefined): Commitment {
    const item = person.commitments.find((one) => one.id === id);
    if (!item) throw new Refusal(404, "not_found");
    return item;
  }

  function patch(person: Person, item: Commitment, { op, remindAt }: Omit<CommitmentPatch, "opId">) {
    if (!OPS.includes(op)) throw new Refusal(400, "bad_request", { field: "op" });
    // A change that arrives late must not remind of a task that is done.
    if (item.status === "done" && ["snooze", "reschedule", "confirm"].includes(op)) return item;
    const standard = op === "snooze" ? new Date(snoozeDefault(now())).toISOString() : null;
    const next = put(person, changed(item, op, remindAt ?? standard, now()));
    if ((next.status === "done") !== (item.status === "done")) tickMinutes(next);
    return next;
  }

  const routes: Routes = {
    "GET /v1/commitments": ({ person, query }) => {
      const statuses = query.status?.split(",");
      const items = person.commitments.filter(
        ({ status, meetingId, remindAt, updatedAt }) =>
          (!statuses || statuses.includes(status)) &&
          (!query.meetingId || meetingId === query.meetingId) &&
          (!query.from || (remindAt ?? "") >= query.from) &&
          (!query.to || (remindAt ?? "") < query.to) &&
          (!query.since || (updatedAt ?? "") >= query.since),
      );
      return { items, rev: now(), settings: person.settings };
    },
    "POST /v1/commitments": ({ person, body }) => {
      const { text, remindAt, kind = "do", window, opId } = body as CommitmentCreate;
      return once(person, opId, () => {
        const item = blank(text, { kind, remindAt: remindAt ?? null });
        return put(person, { ...item, window: { ...item.window, ...window } });
      });
    },
    "PATCH /v1/commitments/:id": ({ person, params, body }) => {
      const { opId, ...said } = body as CommitmentPatch;
      return once(person, opId, () => patch(person, known(person, params.id), said));
    },
    "POST /v1/commitments/confirm": ({ person, body }) => {
      const { ids, opId } = body as { ids: string[]; opId: string };
      return once(person, opId, () => {
        const items = person.commitments.filter(({ id }) => ids.includes(id));
        return { items: items.map((item) => patch(person, item, { op: "confirm" })) };
      });
    },
    "POST /v1/commitments/:id/draft": ({ person, params }) => {
      const { text } = known(person, params.id);
      return { subject: text.slice(0, 80), body: `${text}\n\n${person.user.displayName ?? ""}`.trim() };
    },
    "POST /v1/commitments/:id/fired": ({ person, params }: PersonCall) => void known(person, params.id),
  };

  return {
    routes,
    /** The person's own tasks of new minutes, each once. */
    propose(person: Person, { id: meetingId, startedAt, summary }: StoredMeeting): void {
      for (const { task, owner, due } of summary?.actionItems ?? []) {
        const isKnown = person.commitments.some((one) => one.meetingId === meetingId && one.text === task);
        if (isKnown || !isFor(owner, person)) continue;
        const remindAt = due ? new Date(`${due}T09:00:00`).toISOString() : null;
        const item = blank(task, { kind: "do", remindAt });
        put(person, {
          ...item,
          ...{ meetingId, meetingStartedAt: startedAt, ownerName: owner ?? null, status: "proposed" },
          source: { kind: "minutes", atS: null },
          window: { ...item.window, type: due ? "deadline" : "none", day: due ?? null },
        });
      }
    },
  };
}

function blank(text: string, { kind, remindAt }: Pick<Commitment, "kind" | "remindAt">): Commitment {
  return {
    ...{ id: randomUUID(), text, kind, remindAt, rev: 0, updatedAt: null },
    ...{ meetingId: null, meetingStartedAt: null, source: { kind: "manual", atS: null } },
    ...{ ownerKind: "me", ownerName: null, counterpart: null },
    window: {
      ...{ type: remindAt ? "exact" : "none", startAt: null, endAt: null, day: null, tz: null },
      ...{ phraseCode: null, floating: false, approximate: false },
    },
    ...{ tier: remindAt ? "confirm" : "list_only", status: remindAt ? "scheduled" : "proposed" },
    ...{ snoozedUntil: null, doneAt: null, reminderOff: false },
    hideOnLockScreen: kind === "health",
    pinned: kind === "health",
  };
}
