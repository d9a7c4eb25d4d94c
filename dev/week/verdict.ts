import type { MeetingRecord } from "../../src/record/index.ts";
import { WORD_MS } from "./computer.ts";
import type { Scene, Unclear } from "./scenes.ts";
import { BROWSERS, isNameless, SERVICES } from "./services.ts";

/** Something that was recorded and shouldn't have been, or the reverse. */
export type Fault = {
  at: number;
  what: "missed" | "cut short" | "cut in two" | "ran on" | "mixed" | "private" | "refused" | "no call";
  why: string;
  /** Why nobody could have done better. */
  excuse?: string | undefined;
};

export type Ledger = {
  scenes: Scene[];
  /** When nobody could tell what went on, and why. */
  unclear: Unclear[];
  /** Every word that could be heard, with its moment. */
  said: Map<string, number>;
  meetings: MeetingRecord[];
};

type Word = { at: number; in: MeetingRecord[] };

const SECOND = 1000;
const MINUTE = 60_000;
/** A call is offered after eight seconds, one that is only heard after twenty, and a title may come later still. */
const LATE_MS = 40 * SECOND;
/** What holds the speaker may pass for the last call: then the page of the next one is perhaps only looked at. */
const LATE_BESIDE_SONGS_MS = 60 * SECOND;
/** So long does the recording of a call wait for the end of a private one. */
const LONGEST_WAIT_MS = 5 * MINUTE;
/** A private call that has gone on for longer when another one is joined is taken for a forgotten one. */
const LONGEST_PRIVATE_MS = 30 * MINUTE;
/** A title is asked for every three seconds, and one that is gone must stay away for a moment. */
const SEEN_MS = 12 * SECOND;
/** Who is back so soon after the window has closed with the call may as well have joined the same one again. */
const CLOSED_MS = 12 * SECOND;
/** A pause ends a little after the private call. */
const PAUSE_END_MS = 5 * SECOND;

/** Holds what was said against the minutes: each word has its place in one meeting, or in none. */
export function faultsOf({ scenes, unclear, said, meetings }: Ledger): Fault[] {
  const faults: Fault[] = [];
  const words = wordsOf(said, meetings);
  const work = scenes.filter(({ kind }) => kind === "work");

  const isOnAt = ({ from, to }: Scene, at: number, after = 0) => from <= at && (to === 0 || at <= to + after);
  const isPrivateAt = (at: number) =>
    scenes.some((scene) => scene.kind === "private" && isOnAt(scene, at, PAUSE_END_MS));
  const isWantedAt = (at: number) =>
    work.some((scene) => isOnAt(scene, at, SEEN_MS) && at < (scene.refusedAt ?? Number.POSITIVE_INFINITY));

  const isPlayingIn = (app: unknown, at: number) =>
    scenes.some((scene) => scene.kind === "music" && scene.app === app && isOnAt(scene, at, MINUTE));

  const isSameName = (one: Scene, other: Scene) => one.app === other.app && one.title === other.title;
  /** A window that closes with its call tells of its end. */
  const isSeenToEnd = ({ app }: Scene) =>
    Object.values(SERVICES).some(
      (service) => service.app === app && isNameless(service) && !BROWSERS.includes(app),
    );
  /** Within a minute, or something else of the same application holds a device from one to the other. */
  const isSoonAfter = (one: Scene, next: Scene) =>
    Math.abs(next.from - one.to) < (isSeenToEnd(one) ? CLOSED_MS : MINUTE) ||
    unclear.some(({ from, to }) => from === one.to && one.to < next.from && next.from <= to + MINUTE) ||
    scenes.some(
      (page) =>
        page.kind !== "work" &&
        page.app === one.app &&
        page.from < one.to + MINUTE &&
        one.to < next.from &&
        isOnAt(page, next.from, MINUTE),
    );
  /** Who is called back within a minute has been in that call all the time. */
  function begunAt({ app, from }: Scene): number {
    const last = scenes.find((one) => one.app === app && one.to < from && from - one.to < MINUTE);
    return last ? begunAt(last) : from;
  }

  /** Why nobody could have done better. */
  function excuseOf(what: Fault["what"], scene: Scene, { at, in: [place] }: Word): string | undefined {
    if (scene.excuse) return scene.excuse;
    if (what === "private" && place!.startedAt > begunAt(scene) && at - place!.startedAt > LONGEST_WAIT_MS)
      return "who joins a call in a private one, and stays in both for five minutes, wants the meeting";
    if (what === "private" && place!.startedAt - begunAt(scene) > LONGEST_PRIVATE_MS)
      return "the private application had held a device for more than half an hour";
    const isLeftOver = what === "mixed" || what === "no call";
    const moments = isLeftOver ? [at, scene.from] : [at];
    const known = unclear.find(
      ({ from, to, isBlind }) =>
        (isBlind || isLeftOver) && moments.some((moment) => from <= moment && moment <= to + MINUTE),
    );
    if (known) return known.why;
    // Where nobody could tell which call it was, nobody could tell of its end.
    const beside = work.find(
      (one) => one.excuse && [at, scene.from].some((moment) => isOnAt(one, moment, MINUTE)),
    );
    if (beside && what === "no call") return beside.excuse;
    const isPlaying = [at, scene.from].some((moment) => isPlayingIn(place?.detect.bundle, moment));
    if (isPlaying && isLeftOver) return "songs held the speaker of the call before";
    // Whoever has refused nothing loses nothing by a name, unless a last screen or songs make one call of the two.
    const isHeldOn =
      unclear.some((one) => one.from <= scene.from && scene.from <= one.to) ||
      isPlayingIn(scene.app, scene.from);
    const isLost = what === "missed" || what === "cut short";
    const isNear = work.some((one) =>
      work.some(
        (next) =>
          isSameName(one, next) &&
          isSoonAfter(one, next) &&
          (!isLost || (scene === next && (one.refusedAt !== undefined || isHeldOn))) &&
          (scene.kind === "work"
            ? scene === one || scene === next
            : one.to <= at && at <= next.from + MINUTE),
      ),
    );
    return isNear ? "two calls of one name within a minute" : undefined;
  }

  // A single word of something else belongs to the second in which people hang up.
  for (const scene of scenes) {
    const { name, kind, from, to, hiddenUntil, refusedAt = Number.POSITIVE_INFINITY } = scene;
    const all = words.get(name) ?? [];
    const kept = all.filter((word) => word.in.length > 0);
    const length = `${name}, ${Math.round((to - from) / MINUTE)} min`;
    const tell = (what: Fault["what"], some: Word[], why: string) => {
      const [first] = some;
      if (!first) return;
      const seconds = `${(some.length * WORD_MS) / SECOND} s of ${length}`;
      const place = first.in[0] ? ` ${first.in[0].id}` : "";
      faults.push({
        at: first.at,
        what,
        why: `${seconds} ${why}${place}`,
        excuse: excuseOf(what, scene, some[some.length >> 1]!),
      });
    };

    if (kind === "private") tell("private", kept, "stand in");
    if (kind === "aside") {
      // Whoever records by hand says by hand when it ends.
      const inCalls = kept.filter((word) => word.in.some(({ detect }) => detect.auto));
      const unwanted = inCalls.filter(({ at }) => !isWantedAt(at));
      if (unwanted.length > 1) tell("no call", unwanted, "stand in");
    }
    if (kind !== "work") continue;
    tell(
      "refused",
      kept.filter(({ at }) => at > refusedAt + SECOND),
      "stand, after it was refused, in",
    );

    const wanted = all.filter(
      ({ at }) => at >= Math.max(from, hiddenUntil) && at < refusedAt && !isPrivateAt(at),
    );
    const isBesideSound =
      isPlayingIn(scene.app, from) || unclear.some((one) => one.from <= from && from <= one.to);
    const lost = wanted.filter((word) => word.in.length === 0);
    // A No takes away what came before it.
    const isDeclined = refusedAt < Number.POSITIVE_INFINITY && kept.length === 0;
    if (hiddenUntil === Number.POSITIVE_INFINITY && kept.length === 0)
      faults.push({
        at: from,
        what: "missed",
        why: length,
        excuse: "nothing told of it, or detection rested",
      });
    else if (lost.length * WORD_MS > (isBesideSound ? LATE_BESIDE_SONGS_MS : LATE_MS) && !isDeclined)
      tell(lost.length === wanted.length ? "missed" : "cut short", lost, "are missing");

    for (const meeting of meetings.filter(({ detect }) => detect.auto)) {
      const here = wanted.filter((word) => word.in.includes(meeting));
      if (here.length * WORD_MS <= LATE_MS) continue;
      const before = wanted.filter(
        (word) =>
          word.at < here[0]!.at &&
          word.in.some((other) => other !== meeting && other.detect.auto && other.startedAt >= from),
      );
      if (before.length * WORD_MS > LATE_MS) tell("cut in two", here, "stand apart in");
      const other = work.find(
        ({ name: others, to: over }) =>
          over > 0 &&
          over < from &&
          (words.get(others) ?? []).filter((word) => word.in.includes(meeting)).length > 1,
      );
      if (other) tell("mixed", here, `stand with ${other.name} in`);
    }
  }
  return faults;
}

/** What everybody said, and in which minutes it stands. */
function wordsOf(said: Map<string, number>, meetings: MeetingRecord[]): Map<string, Word[]> {
  const places = new Map<string, MeetingRecord[]>();
  for (const meeting of meetings)
    for (const { text } of meeting.segments.flatMap((piece) => piece?.lines ?? []))
      for (const word of text.split(" ")) places.set(word, [...(places.get(word) ?? []), meeting]);
  const words = new Map<string, Word[]>();
  for (const [word, at] of said) {
    const name = word.slice(0, word.lastIndexOf("."));
    const those = words.get(name) ?? [];
    words.set(name, those);
    those.push({ at, in: places.get(word) ?? [] });
  }
  return words;
}
