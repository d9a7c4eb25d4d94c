import type { Clock } from "../../src/base/clock.ts";
import { minutes, seconds } from "../../src/base/testing/moved-clock.ts";
import { CALLS } from "../calls/computer.ts";
import type { Chance } from "../chance.ts";
import { openApplication } from "./application.ts";
import { CHROME, isBrowser, playComputer, type Use } from "./computer.ts";
import type { Habits } from "./people.ts";

/** A call, and what its person wants of it. */
export type Call = {
  title: string;
  isPrivate: boolean;
  wantsNo: boolean;
  /** A call without microphone that isn't in the calendar: nobody can detect it. */
  isHidden: boolean;
  /** When it was joined and left; 0 until then. */
  from: number;
  to: number;
  /** When its person declined it, or ended its recording. */
  refusedAt: number;
};
/** Decides which devices the call's application holds. */
type Sound = { isMuted?: boolean; isOffline?: boolean; hasNoHeadset?: boolean };

const PAGES = ["Inbox (3) - Gmail", "Quarterly report - Google Docs", "Acme - CRM"];
/** A channel has a title like a call's. */
const IN_TEAMS = ["Calendar", "Chat | Omar Haddad", "General (Marketing)"];

type Needs = { habits: Habits; chance: Chance; clock: Clock; folder: string };

/**
 * One person with their calls. Chance decides a whole day before it begins: the same seed gives the same day, whatever the
 * application does.
 */
export function createPerson({ habits, chance, clock, folder }: Needs) {
  const { often, between, oneOf } = chance;
  const inSeconds = (least: number, most: number) => between(seconds(least), seconds(most));
  const inMinutes = (least: number, most: number) => between(minutes(least), minutes(most));
  const computer = playComputer(clock);
  const calls: Call[] = [];
  /** Who speaks, in a call or in the room. */
  const voices = new Set<object>();
  let acts: { at: number; run(): unknown }[] = [];
  const at = (moment: number, run: () => unknown) => void acts.push({ at: moment, run });

  const application = openApplication({
    clock,
    computer,
    folder,
    isHeard: () => voices.size > 0,
    onOffer(decline) {
      const call = calls.findLast(({ isPrivate, to }) => !isPrivate && to === 0);
      if (call && !call.wantsNo && call.refusedAt > clock.now()) return;
      clock.setTimeout(() => {
        if (call) call.refusedAt = Math.min(call.refusedAt, clock.now());
        decline();
      }, seconds(4));
    },
  });

  function end(): void {
    const call = calls.findLast(({ from, to }) => from > 0 && to === 0);
    if (application.end() && call) call.refusedAt = Math.min(call.refusedAt, clock.now());
  }

  function newCall(title: string, facts: Partial<Call> = {}): Call {
    const none = { isPrivate: false, wantsNo: false, isHidden: false };
    return { title, ...none, from: 0, to: 0, refusedAt: Number.POSITIVE_INFINITY, ...facts };
  }
  function join(call: Call): void {
    call.from = clock.now();
    voices.add(call);
  }
  function leave(call: Call, use: Use): void {
    call.to = clock.now();
    voices.delete(call);
    computer.end(use);
  }

  function talk(from: number, ms: number): void {
    const voice = {};
    at(from, () => voices.add(voice));
    at(from + ms, () => voices.delete(voice));
  }
  /** A film, songs, a last screen. */
  function play(from: number, ms: number, app: string, microphone = false): void {
    const use = { app, title: "", microphone, speaker: true };
    at(from, () => computer.begin(use));
    at(from + ms, () => computer.end(use));
  }

  function familyCall(from: number, ms: number): void {
    const call = newCall("the family", { isPrivate: true });
    const use = {
      app: "net.whatsapp.WhatsApp",
      title: "WhatsApp video call",
      microphone: false,
      speaker: true,
    };
    at(from, () => {
      calls.push(call);
      computer.begin(use);
    });
    at(from + inSeconds(2, 9), () => {
      join(call);
      computer.change(use, { microphone: true });
    });
    at(from + ms, () => leave(call, use));
  }

  /** A talk in their room, which they record by hand; answers when they are free again. */
  function room(from: number): number {
    const ms = inMinutes(8, 20);
    at(from, application.record);
    talk(from, ms);
    if (often(15)) familyCall(from + inMinutes(2, 5), inMinutes(1, 3));
    at(from + ms + inSeconds(2, 40), end);
    return from + ms + inMinutes(2, 10);
  }

  /** Answers when it is over. */
  function workCall(from: number): number {
    const service = oneOf(habits.services);
    const { app } = service;
    const listens = service.isForListeners === true && often(habits.listens ?? 4);
    const isPlanned = often(listens ? 92 : 70);
    const isByHand = often(habits.byHand ?? 0);
    const title = service.title(chance);
    const call = newCall(title, { wantsNo: !isByHand && often(habits.no), isHidden: listens && !isPlanned });
    const use: Use = { app, title, microphone: false, speaker: false };
    const sound: Sound = { isMuted: listens };
    function set(now: Sound): void {
      const { isMuted, isOffline, hasNoHeadset } = Object.assign(sound, now);
      const isFree = isMuted && (listens || service.freesWhenMuted);
      const microphone = !isOffline && !hasNoHeadset && !isFree;
      computer.change(use, { microphone, speaker: call.from > 0 && !isOffline });
    }
    function during(start: number, ms: number, what: keyof Sound, then = false): void {
      at(start, () => set({ [what]: !then }));
      at(start + ms, () => set({ [what]: then }));
    }

    const rings = service.rings === true && !listens && !isPlanned && often(60);
    const joined = from + (often(85) ? inSeconds(3, 14) : inSeconds(15, 150));
    const to = joined + inMinutes(...habits.length);
    if (isPlanned) {
      const start = Math.round(from / minutes(5)) * minutes(5);
      const event = {
        id: `${from}`,
        title,
        start,
        end: start + to - joined,
        onlineUrlHost: "meet.example.com",
      };
      at(from - minutes(30), () => computer.events.push(event));
    }
    if (isByHand) at(from - inSeconds(3, 40), application.record);
    if (often(habits.family ?? 0)) familyCall(from - inMinutes(4, 9), inMinutes(1, 3));

    at(from, () => {
      calls.push(call);
      if (isBrowser(app)) computer.look(app, title);
      computer.begin(use);
      // Before the call is joined it rings, or the person looks at their own picture.
      if (rings) computer.change(use, { speaker: true });
      else set({});
    });
    at(joined, () => {
      join(call);
      set({});
    });
    for (let now = joined + inSeconds(20, 200); now < to - minutes(1); now += inSeconds(30, 400)) {
      const ms = Math.min(inSeconds(5, 400), to - now - seconds(20));
      if (listens) {
        if (often(10)) during(now, Math.min(ms, minutes(1)), "isMuted", true);
      } else if (often(2)) during(now, Math.min(ms, seconds(25)), "isOffline");
      else if (often(6)) during(now, between(500, 1900), "hasNoHeadset");
      else if (often(habits.family ?? 0)) {
        during(now - seconds(2), ms + seconds(5), "isMuted");
        familyCall(now, Math.max(ms, seconds(20)));
      } else if (isBrowser(app) && often(45)) {
        at(now, () => computer.look(app, oneOf(PAGES)));
        at(now + ms, () => computer.look(app, title));
      } else if (app === CALLS.teams.id && often(10)) {
        at(now, () => computer.change(use, { title: "Sharing control bar | Microsoft Teams" }));
        at(now + ms, () => computer.change(use, { title }));
      } else if (often(60)) during(now, ms, "isMuted");
      now += ms;
    }
    at(to, () => leave(call, use));

    if (isByHand || often(14)) at(to + inSeconds(-15, 10), end);
    if (isBrowser(app)) at(to + inSeconds(1, 10), () => computer.look(app, PAGES[0]!));
    // After the call, Teams asks how it was, and may keep the speaker.
    if (app === CALLS.teams.id && often(35)) play(to, often(80) ? inSeconds(3, 60) : inSeconds(60, 500), app);
    if (app === CALLS.zoom.id && often(15)) at(to + inSeconds(5, 10), () => computer.quit(app));
    if (often(habits.talksAfter ?? 4)) talk(to + inSeconds(1, 8), inSeconds(20, 300));
    return to;
  }

  /** Between two calls. */
  function rest(from: number, ms: number): void {
    const start = from + inSeconds(30, 150);
    if (often(habits.songs ?? 0)) play(start, ms - minutes(3), CHROME);
    else if (often(20)) play(start, inMinutes(1, 4), CHROME, often(40));
    if (often(30)) at(start, () => computer.look(CALLS.teams.id, `${oneOf(IN_TEAMS)} | Microsoft Teams`));
  }

  return {
    calls,
    recorded: application.recorded,
    /** All that they will do that day, in order. */
    plan(morning: number): typeof acts {
      acts = [];
      let now = morning + inMinutes(0, 40);
      for (let left = between(...habits.calls); left > 0; left--) {
        if (often(habits.rooms ?? 0)) now = room(now);
        now = workCall(now);
        const ms = often(habits.gapless) ? inSeconds(12, 120) : inMinutes(8, 45);
        if (ms > minutes(5)) rest(now, ms);
        now += ms;
      }
      return acts.sort((one, other) => one.at - other.at);
    },
  };
}
