import { isRecord } from "../../base/is-record.ts";
import { type Commitment, dueMs, healthIn } from "../../client/index.ts";
import type { MeetingView, ReminderStrip } from "../../ui/index.ts";
import type { WindowContext } from "../context.ts";
import { instantOf, quickView } from "./upcoming-rows.ts";

/** The tasks that minutes suggest reminders for, and what the person has chosen before confirming them. */
export function createReminderStrip({ client, clock, report }: WindowContext) {
  const { ontime } = client;
  const unticked = new Set<string>();
  const times = new Map<string, string>();

  const tasksOf = (sid: string) => ontime.list().filter(({ meetingId }) => meetingId === sid);

  function rowsOf(sid: string): ReminderStrip["items"] {
    const due = (task: Commitment) => dueMs(task) ?? Number.MAX_VALUE;
    return tasksOf(sid)
      .filter(isSuggested)
      .sort((a, b) => due(a) - due(b))
      .map(({ id, text, remindAt, source }) => {
        const isAhead = remindAt !== null && Date.parse(remindAt) > clock.now();
        const at = times.get(id) ?? (isAhead ? remindAt : null);
        return { id, text, at, atS: source.atS, checked: at !== null && !unticked.has(id) };
      });
  }

  return {
    view(minutes: MeetingView): ReminderStrip | undefined {
      const sid = ownOnServer(minutes);
      if (!sid) return undefined;
      const [items, health] = [rowsOf(sid), healthIn(tasksOf(sid))];
      if (items.length === 0 && !health) return undefined;
      return { items, health, quick: quickView(clock.now(), ontime.config()) };
    },
    check(id: string, isOn: boolean): void {
      if (isOn) unticked.delete(id);
      else unticked.add(id);
    },
    setTime(id: string, at: string): void {
      times.set(id, at);
      unticked.delete(id);
    },
    /** Confirms the ticked ones; `typed` are times that stand in the page's fields. Answers how many. */
    confirm(minutes: MeetingView, typed: unknown): number {
      const sid = ownOnServer(minutes);
      const fields = isRecord(typed) ? typed : {};
      const rows = sid ? rowsOf(sid) : [];
      const chosen = rows.flatMap(({ id, at: shown }) => {
        const own = Object.hasOwn(fields, id) ? instantOf(fields[id]) : undefined;
        if (own && !times.has(id)) times.set(id, own);
        const at = own ?? shown;
        const { remindAt, window } = ontime.get(id)!;
        const isEdited = Date.parse(at ?? "") !== Date.parse(remindAt ?? "");
        return at && !unticked.has(id) ? [{ id, at, isEdited, windowType: window.type }] : [];
      });
      if (chosen.length === 0) return 0;
      const edited = chosen.filter(({ isEdited }) => isEdited);
      ontime.confirm(
        chosen.map(({ id }) => id),
        Object.fromEntries(edited.map(({ id, at }) => [id, at])),
      );
      for (const { id, isEdited, windowType } of chosen) {
        report("reminder.confirmed", { commitmentId: id, via: "strip", edited: isEdited, windowType });
        times.delete(id);
      }
      return chosen.length;
    },
    forget(): void {
      unticked.clear();
      times.clear();
    },
  };
}

const isSuggested = ({ status, tier, ownerKind, kind }: Commitment): boolean =>
  status === "proposed" && tier !== "list_only" && ownerKind !== "other" && kind !== "health";

/** The server's id of the account's own minutes. Tasks of shared minutes are for the person who shared them. */
function ownOnServer({ id, serverId, remote, shared, readOnly }: MeetingView): string | null {
  if (shared || readOnly) return null;
  return serverId ?? (remote ? id : null);
}
