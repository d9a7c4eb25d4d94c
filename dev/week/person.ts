import type { Clock } from "../../src/base/clock.ts";
import type { openApplication } from "./application.ts";
import type { Chance } from "./chance.ts";
import type { Computer, Use } from "./computer.ts";
import { CHROME, INVITATION, SERVICES, TEAMS, WHATSAPP } from "./services.ts";

/** A call as it really was, in the clock's milliseconds. */
export type Call = {
  name: string;
  app: string;
  /** Work is to be recorded; a private call never is, unless the person records it. */
  isPrivate: boolean;
  from: number;
  to: number;
  /** From here on it is the person's wish that it isn't recorded. */
  endedAt?: number;
  /** Until then nobody can know of it: muted, and in no calendar. */
  hiddenUntil: number;
};

const SECOND = 1000;
const MINUTE = 60_000;

type Needs = {
  clock: Clock;
  chance: Chance;
  computer: Computer;
  application: Awaited<ReturnType<typeof openApplication>>;
  say(line: string): void;
};

/** What one person does at the computer, and how it really was. */
export function createPerson({ clock, chance, computer, application, say }: Needs) {
  const { store, recording } = application;
  const { often, between, oneOf } = chance;
  const calls: Call[] = [];
  let songs: Use | undefined;
  let count = 0;

  const forMs = (ms: number) => new Promise<void>((done) => void clock.setTimeout(done, ms));
  const forSeconds = (least: number, most = least) => forMs(between(least * SECOND, most * SECOND));

  function joined(name: string, app: string, more: Partial<Call> = {}): Call {
    const call = { name, app, isPrivate: false, from: clock.now(), to: 0, hiddenUntil: 0, ...more };
    calls.push(call);
    return call;
  }

  /** Presses End, as long as something records. */
  function end(call?: Call): void {
    if (!store.active()) return;
    say(`End is pressed${call ? ` in ${call.name}` : ""}`);
    if (call && !call.to) call.endedAt ??= clock.now();
    recording.stopMeetingManual();
  }

  /** Presses Record, after the last call's recording was ended. */
  async function record(): Promise<void> {
    end();
    await forSeconds(2);
    await recording.startMeeting("tray");
  }

  async function meet(): Promise<void> {
    const name = oneOf(Object.keys(SERVICES));
    const service = SERVICES[name]!;
    const joinedMuted = often(15);
    const inCalendar = service.inCalendar && often(60);
    const length = between(3, 45) * MINUTE;
    const call = joined(`${name.replaceAll(" ", "-")}-${++count}`, service.app, {
      hiddenUntil: joinedMuted && !inCalendar ? Number.POSITIVE_INFINITY : 0,
    });
    say(
      `${call.name} begins${joinedMuted ? ", muted" : ""}${inCalendar ? "" : ", in no calendar"}, for ${length / MINUTE} min`,
    );
    if (inCalendar)
      computer.events.push({
        id: call.name,
        start: call.from - between(0, 5) * MINUTE,
        end: call.from + length,
        onlineUrlHost: "meet.example.com",
      });
    const title = service.title(count);
    // A browser keeps the microphone while the page mutes it.
    const isBrowser = service.left !== undefined;
    const use = computer.begin({
      name: call.name,
      app: service.app,
      microphone: !joinedMuted,
      speaker: true,
      title,
    });
    const endsAt = clock.now() + length;
    const endsByHand = often(50) ? endsAt + between(-10, 20) * SECOND : 0;
    const breaksOff = often(5) ? clock.now() + length * 0.6 : 0;
    if (joinedMuted && often(50)) {
      await forSeconds(40, 120);
      computer.change(use, { microphone: true });
      call.hiddenUntil = Math.min(call.hiddenUntil, clock.now());
    }
    while (clock.now() < endsAt - 3 * MINUTE) {
      await forMs(Math.min(between(60, 400) * SECOND, endsAt - 2.5 * MINUTE - clock.now()));
      if (breaksOff && !call.endedAt && clock.now() > breaksOff) end(call);
      await happens(use, { isBrowser, title, until: endsAt - 30 * SECOND });
    }
    if (endsByHand && endsByHand < endsAt) {
      await forMs(endsByHand - clock.now());
      end(call);
    }
    await forMs(endsAt - clock.now());
    call.to = clock.now();
    say(`${call.name} is over`);
    if (service.app === TEAMS && often(30)) {
      // Its last screen asks how the call was, and keeps the speaker.
      computer.change(use, { microphone: false, isHeard: false, title: "Calendar | Microsoft Teams" });
      void forSeconds(20, 1200).then(() => computer.end(use));
    } else {
      computer.end(use);
      if (service.left) computer.look(service.app, often(50) ? service.left : "New Tab");
    }
    if (endsByHand > clock.now()) {
      await forMs(endsByHand - clock.now());
      end(call);
    }
  }

  /** What happens in the middle of a call, and is over before its end. */
  async function happens(
    use: Use,
    { isBrowser, title, until }: { isBrowser: boolean; title: string; until: number },
  ): Promise<void> {
    const wasMuted = !use.microphone;
    const most = Math.max(0, until - clock.now());
    const forAWhile = (least: number, longest: number) =>
      forMs(Math.min(most, between(least, longest) * SECOND));
    const what = between(1, 7);
    if (what === 1 && !isBrowser) {
      say("  mutes");
      computer.change(use, { microphone: false });
      await forAWhile(20, 900);
    } else if (what === 2) {
      say("  another headset");
      computer.change(use, { microphone: false });
      await forMs(between(500, 2900));
    } else if (what === 3) {
      say("  the connection is lost");
      computer.change(use, { microphone: false, speaker: false, isHeard: false });
      await forSeconds(4, 25);
      computer.change(use, { speaker: true, isHeard: true });
    } else if (what === 4 && isBrowser) {
      say("  looks at another tab");
      computer.look(use.app, "Quarterly report - Google Docs");
      await forAWhile(30, 900);
      computer.look(use.app, title);
    } else if (what === 5 && use.app === TEAMS) {
      say("  shares the screen, muted");
      computer.change(use, { microphone: false, title: "Quarterly report" });
      await forAWhile(60, 900);
      computer.change(use, { title });
    } else if (what === 6) {
      await talkOnWhatsApp(often(50) ? between(5, 30) : Math.min(most / SECOND, between(60, 400)));
    }
    computer.change(use, { microphone: !wasMuted });
  }

  async function talkOnWhatsApp(seconds: number): Promise<void> {
    const name = `${seconds > 30 ? "family" : "voice-note"}-${++count}`;
    say(`  ${name} on WhatsApp, for ${Math.round(seconds)} s`);
    const call = joined(name, WHATSAPP, { isPrivate: true });
    const use = computer.begin({
      name,
      app: WHATSAPP,
      microphone: true,
      speaker: seconds > 30,
      title: "WhatsApp",
    });
    await forMs(seconds * SECOND);
    computer.end(use);
    call.to = clock.now();
  }

  /** In a tab of the browser: a film, dictation, a private call. */
  async function useTab(name: string, title: string, seconds: number, microphone: boolean): Promise<void> {
    say(`${name}, for ${Math.round(seconds / 60)} min`);
    const use = computer.begin({
      name: `${name}-${++count}`,
      app: CHROME,
      microphone,
      speaker: !title.includes("Docs"),
      title,
    });
    await forSeconds(seconds);
    computer.end(use);
  }

  /** People in the room, recorded by hand. */
  async function meetInRoom(): Promise<void> {
    await record();
    const name = `room-${++count}`;
    say(`${name} begins`);
    const call = joined(name, "");
    const voices = computer.begin({ name, app: "room", microphone: false, speaker: false, title: "" });
    await forSeconds(300, 1500);
    if (often(50)) await talkOnWhatsApp(between(60, 600));
    await forSeconds(60, 600);
    call.to = clock.now();
    computer.end(voices);
    say(`${name} is over`);
    if (often(50)) end(call);
    else {
      // Only in the next call does one notice that it still records.
      const next = meet();
      await forSeconds(20, 60);
      end(call);
      await next;
    }
  }

  /** A meeting on an application whose calls are private as a rule. */
  async function workOnWhatsApp(): Promise<void> {
    const name = `work-on-whatsapp-${++count}`;
    say(`${name} begins, and is recorded by hand`);
    const use = computer.begin({ name, app: WHATSAPP, microphone: true, speaker: true, title: "WhatsApp" });
    const call = joined(name, WHATSAPP);
    await forSeconds(5, 60);
    await record();
    call.from = clock.now();
    for (let n = between(1, 4); n > 0; n--) {
      await forSeconds(120, 600);
      computer.change(use, { microphone: false });
      await (often(50) ? forSeconds(1, 4) : forSeconds(20, 300));
      computer.change(use, { microphone: true });
    }
    await forSeconds(60);
    call.to = clock.now();
    computer.end(use);
    await forSeconds(2, 20);
    end(call);
  }

  async function betweenCalls(): Promise<void> {
    await forSeconds(3, 15);
    const what = between(1, 12);
    if (what <= 2) await useTab("film", "A film - Video", between(300, 2400), false);
    else if (what === 3) await useTab("dictation", "Notes - Google Docs", between(20, 240), true);
    else if (what === 4)
      await useTab("family-in-a-tab", oneOf(["WhatsApp", INVITATION]), between(120, 1500), true);
    else if (what === 5) await talkOnWhatsApp(between(10, 900));
    else if (what === 6) await meetInRoom();
    else if (what === 7) await workOnWhatsApp();
    else if (what === 8) {
      if (songs) computer.end(songs);
      songs = songs
        ? undefined
        : computer.begin({ name: "songs", app: CHROME, microphone: false, speaker: true, title: "Songs" });
      say(songs ? "songs, from now on" : "no more songs");
    }
    await (often(30) ? forSeconds(3, 50) : forSeconds(60, 1800));
  }

  /** Answers the application's question after a moment, when it is noticed. */
  async function answers(): Promise<void> {
    for (;;) {
      await forSeconds(5);
      if (recording.silence.view()?.phase !== "asking") continue;
      await forSeconds(5, 40);
      const isMeeting = calls.some(({ to, isPrivate }) => to === 0 && !isPrivate);
      if (isMeeting) recording.silence.keep();
      else if (often(50)) recording.silence.end();
      say(`"Is the meeting still going?" ${isMeeting ? "It is" : "It isn't"}`);
    }
  }

  return {
    calls,
    answers,
    async liveUntil(evening: number): Promise<void> {
      while (clock.now() < evening) {
        await meet();
        await betweenCalls();
      }
    },
  };
}
