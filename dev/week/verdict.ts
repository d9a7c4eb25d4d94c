import type { MeetingRecord } from "../../src/record/index.ts";
import type { Call } from "./person.ts";

/** One meeting, second by second as it was recorded. */
export type Recorded = {
  id: string;
  seconds: { at: number; isAsking: boolean; isPaused: boolean }[];
};

export type Fault = {
  at: number;
  what: "missed" | "cut short" | "ran on" | "mixed" | "no call";
  why: string;
};

const SECOND = 1000;
const MINUTE = 60_000;
/** A call is offered after eight seconds, and again soon after an end that was none. */
const LATE_MS = 30 * SECOND;
/** So long a recording may last after its call before somebody is asked. */
const RUN_ON_MS = 10 * MINUTE;
/** Two calls of one application follow each other so closely that they share a record. */
const ONE_RECORD_MS = MINUTE;

/** A pause ends a little after the private call. */
const PAUSE_END_MS = 4 * SECOND;

type Week = { calls: Call[]; recorded: Recorded[]; minutes(id: string): MeetingRecord | undefined };

/** What was recorded and shouldn't have been, and the reverse. */
export function faultsOf({ calls, recorded, minutes }: Week): { faults: Fault[]; excused: Fault[] } {
  const faults: Fault[] = [];
  const excused: Fault[] = [];
  const work = calls.filter(({ isPrivate }) => !isPrivate);
  const meetings = recorded.map((one) => ({ ...one, record: minutes(one.id) }));

  const isPrivateOn = (at: number) =>
    calls.some(({ isPrivate, from, to }) => isPrivate && from <= at && at <= to + PAUSE_END_MS);

  for (const { name, from: joinedAt, to, endedAt = to, hiddenUntil } of work) {
    const from = Math.max(joinedAt, hiddenUntil);
    const length = `${Math.round((to - joinedAt) / MINUTE)} min`;
    if (from >= endedAt) {
      const why = `${name}, ${length}, was joined muted, and stands in no calendar`;
      excused.push({ at: joinedAt, what: "missed", why });
      continue;
    }
    const heard = recorded
      .flatMap(({ seconds }) => seconds)
      .filter(({ at, isPaused }) => at > from && at <= endedAt && (!isPaused || isPrivateOn(at)))
      .map(({ at }) => at);
    if (heard.length === 0) {
      if (endedAt - from < LATE_MS) continue;
      faults.push({ at: from, what: "missed", why: `${name}, ${length}` });
      continue;
    }
    let before = from;
    let lost = 0;
    for (const at of [...heard, endedAt]) {
      if (at - before > 2 * SECOND) lost += at - before;
      before = at;
    }
    if (lost > LATE_MS)
      faults.push({
        at: from,
        what: "cut short",
        why: `${name}: ${Math.round(lost / SECOND)} s of ${length} are missing`,
      });
  }

  for (const { id, seconds, record } of meetings) {
    const isOn = (at: number) => work.some(({ from, to }) => from <= at && at <= to);
    const began = seconds[0]!.at;
    if (record?.detect.auto && !isOn(began) && !isOn(began - SECOND))
      faults.push({ at: began, what: "no call", why: `a recording for ${record.detect.app}` });

    let since = began;
    let longest = 0;
    for (const { at, isAsking, isPaused } of seconds) {
      if (isAsking || isPaused || isOn(at)) since = at;
      longest = Math.max(longest, at - since);
    }
    if (longest > RUN_ON_MS)
      faults.push({
        at: began,
        what: "ran on",
        why: `for ${Math.round(longest / MINUTE)} min without a call or a question`,
      });

    const pieces = record?.segments.flatMap((piece) => piece ?? []) ?? [];
    const inside = calls.filter(({ name, hiddenUntil }) =>
      pieces.some(
        ({ at, lines }) => at > hiddenUntil && lines.some(({ text }) => text.split(" ").includes(name)),
      ),
    );
    const [own] = inside.filter(({ isPrivate }) => !isPrivate);
    for (const other of inside) {
      // Whoever records by hand says by hand when it ends.
      if (!record?.detect.auto && !other.isPrivate) continue;
      if (other === own || (own && other.app === own.app && other.from - own.to < ONE_RECORD_MS)) continue;
      faults.push({
        at: other.from,
        what: "mixed",
        why: `${other.name} stands in the minutes of ${own?.name ?? id}`,
      });
    }
  }
  return { faults, excused };
}
