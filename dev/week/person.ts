import type { Clock } from "../../src/base/clock.ts";
import type { openApplication } from "./application.ts";
import type { Chance } from "./chance.ts";
import type { Computer, Use } from "./computer.ts";
import { HABITS, type Habit, type State } from "./habits.ts";
import {
  ASIDES,
  type Aside,
  type AsideName,
  BROWSERS,
  FREE_WHEN_MUTED,
  IN_TRAY,
  SERVICES,
  type Service,
  TEAMS,
  WHATSAPP,
} from "./services.ts";
import type { Unclear } from "./verdict.ts";

/** Something that could be heard, as it really was, in the clock's milliseconds. */
export type Scene = {
  name: string;
  /** Work is to be recorded; all else belongs in no minutes of a call. */
  kind: "work" | Aside["kind"];
  app: string;
  title: string;
  from: number;
  to: number;
  /** Until then nobody can know of it: only listened to and in no calendar, or detection rests. */
  hiddenUntil: number;
  /** From here on it is the person's wish that it isn't recorded. */
  refusedAt?: number;
  /** Why nobody could do better here. */
  excuse?: string;
};

type Live = { scene: Scene; use: Use; service: Service; isListener: boolean; is: State[] };

const SECOND = 1000;
const MINUTE = 60_000;
const DECLINE = "Control+Alt+Shift+C";

type Needs = {
  clock: Clock;
  chance: Chance;
  computer: Computer;
  application: Awaited<ReturnType<typeof openApplication>>;
  say(line: string): void;
};

/** What one person does at the computer, and how it really was. */
export function createPerson({ clock, chance, computer, application, say }: Needs) {
  const { store, recording, keys, choose } = application;
  const { often, between, oneOf } = chance;
  const scenes: Scene[] = [];
  let count = 0;
  let isAway = false;
  /** Nobody begins anything else while they talk to the family. */
  let hungUp = Promise.resolve();
  /** Detection sees no new call until then. */
  let restsUntil = 0;
  /** Has detection look again. */
  let restore: (() => void) | undefined;
  /** A call was left open in the evening. */
  let leftOpen: (() => Promise<void>) | undefined;
  const unclear: Unclear[] = [];

  const forMs = (ms: number) => new Promise<void>((done) => void clock.setTimeout(done, ms));
  const forSeconds = (least: number, most = least) => forMs(between(least * SECOND, most * SECOND));
  const isOn = ({ to }: Scene) => to === 0;

  function enter(name: string, facts: Pick<Scene, "kind" | "app" | "title">): Scene {
    const scene = { name: `${name}-${++count}`, ...facts, from: clock.now(), to: 0, hiddenUntil: restsUntil };
    scenes.push(scene);
    return scene;
  }
  function leave(scene: Scene, use: Use): void {
    scene.to = clock.now();
    computer.end(use);
  }

  function doBeside(name: AsideName): Promise<void> {
    const done = live(name);
    if (ASIDES[name].kind === "private") hungUp = done;
    return done;
  }
  async function live(name: AsideName): Promise<void> {
    const { lasts, ...aside }: Aside = ASIDES[name];
    if (aside.app && computer.isInUse(aside.app) && !BROWSERS.includes(aside.app)) return;
    const scene = enter(name, aside);
    say(`  ${scene.name}`);
    computer.look(aside.app, aside.title);
    const use = computer.begin({ ...aside, name: scene.name, isHeard: aside.kind !== "music" });
    await forSeconds(...lasts);
    leave(scene, use);
    say(`  no more ${scene.name}`);
  }

  /** What the computer shows of a call follows from what is different now. */
  function show({ scene, use, service: { app }, isListener, is }: Live): void {
    if (!isOn(scene)) return;
    const has = (state: State) => is.includes(state);
    const isOffline = has("offline");
    const isMuted = has("muted") && FREE_WHEN_MUTED.includes(app);
    if (BROWSERS.includes(app)) computer.look(app, has("elsewhere") ? "Quarterly report" : scene.title);
    computer.change(use, {
      microphone: !isOffline && !isListener && !isMuted && !has("without a headset"),
      speaker: !isOffline,
      isHeard: !isOffline && !has("silent"),
      title: has("renamed") ? "Quarterly report" : scene.title,
    });
    isAway = has("away from the desk");
  }

  async function during(call: Live, name: string, habit: Habit): Promise<void> {
    const { is, lasts, beside } = habit;
    if (habit.isRare && often(80)) return;
    if (isAway || is.some((state) => call.is.includes(state))) return;
    say(`  ${name}`);
    for (const state of is) {
      if (state !== is[0]) await forSeconds(1, 4);
      call.is.push(state);
      show(call);
    }
    if (beside) await doBeside(beside);
    await forSeconds(...lasts);
    for (const state of is.toReversed()) {
      if (state !== is.at(-1)) await forSeconds(1, 4);
      call.is.splice(call.is.indexOf(state), 1);
      show(call);
    }
    say(`  no longer ${name}`);
  }

  function refuse(scene: Scene): void {
    if (isOn(scene)) scene.refusedAt ??= clock.now();
  }
  /** Presses End, as long as something records. */
  function end(...ended: Scene[]): void {
    if (!store.active()) return;
    say(`End is pressed${ended.map(({ name }) => ` in ${name}`).join("")}`);
    for (const scene of ended) refuse(scene);
    recording.stopMeetingManual();
  }
  async function record(): Promise<void> {
    end();
    await forSeconds(2);
    await recording.startMeeting("tray");
  }

  /** What a person may want of the application in a call. */
  const wishes: Record<string, (call: Live) => Promise<void>> = {
    async "says No"(call) {
      const { scene } = call;
      for (let waited = 0; !keys.has(DECLINE); waited++) {
        if (waited > 90 || !isOn(scene)) return;
        await forSeconds(1);
      }
      await forSeconds(1, 7);
      if (!keys.has(DECLINE) || !isOn(scene)) return;
      say(`No to ${scene.name}`);
      refuse(scene);
      keys.get(DECLINE)?.();
      if (often(40)) {
        await forSeconds(5, 600);
        say("detection is paused for an hour");
        choose("Pause detection");
        restsUntil = clock.now() + 60 * MINUTE;
      } else if (often(30)) {
        await wishes["switches detection off and on"]!(call);
      }
    },
    async "presses End in the middle"({ scene }) {
      await forSeconds(60, 900);
      if (isOn(scene)) end(scene);
    },
    async "switches detection off and on"({ scene, service }) {
      await forSeconds(30, 600);
      // It is offered anew where all calls have one name.
      if (scene.refusedAt && service.title(0) === service.title(1))
        scene.excuse = "detection was switched off and on, and all calls have one name";
      say("detection off");
      choose("Auto-detect");
      await forSeconds(2, 40);
      say("detection on");
      choose("Auto-detect");
      restsUntil = 0;
    },
    async "switches detection off"() {
      await forSeconds(30, 600);
      restUntilRestored("detection off", () => choose("Auto-detect"));
    },
    async "chooses Never for the application"({ service: { app } }) {
      await forSeconds(30, 600);
      const name = IN_TRAY[app];
      if (name) restUntilRestored(`never ${name}`, () => choose(`Never record ${name}`));
    },
    async "loses the companion for good"() {
      await forSeconds(30, 600);
      for (let times = 0; times < 5; times++) {
        computer.crash();
        await forSeconds(9);
      }
      const without = { from: clock.now(), to: Number.POSITIVE_INFINITY, why: "there was no companion" };
      unclear.push(without);
      restUntilRestored("the companion has given up", () => {});
      restore = () => {
        without.to = clock.now();
        choose("Auto-detect");
        choose("Auto-detect");
      };
    },
  };

  function restUntilRestored(why: string, press: () => void): void {
    if (restore) return;
    say(why);
    restsUntil = Number.POSITIVE_INFINITY;
    restore = press;
    press();
  }
  function lookAgain(): void {
    if (!restore) return;
    say("detection looks again");
    restore();
    restore = undefined;
    restsUntil = 0;
  }

  async function meet(last?: { service: Service; title: string }): Promise<void> {
    const name = oneOf(Object.keys(SERVICES));
    const service = last?.service ?? SERVICES[name]!;
    const comesFromFamily = !last && often(8);
    if (comesFromFamily) {
      void doBeside("last-words-at-home");
      await (often(50) ? hungUp.then(() => forSeconds(4, 20)) : forSeconds(5, 100));
    }
    const length = between(3, last ? 10 : 45) * MINUTE;
    const call = await join(last ? "called-back" : name, service, { length, title: last?.title });
    if (comesFromFamily && often(50))
      void forSeconds(10, 50)
        .then(() => hungUp)
        .then(() => forSeconds(5, 50))
        .then(() => doBeside("family"));
    if (often(20)) void wishes[oneOf(Object.keys(wishes))]!(call);

    const endsAt = call.scene.from + length;
    const fitting = Object.entries(HABITS).filter(([, { where }]) => where?.(service) ?? true);
    while (clock.now() < endsAt) {
      await forMs(Math.min(between(20, 600) * SECOND, endsAt - clock.now()));
      if (clock.now() < endsAt) void during(call, ...oneOf(fitting));
    }
    await hangUp(call);
  }

  async function join(
    name: string,
    service: Service,
    { length, title = service.title(count) }: { length: number; title?: string | undefined },
  ): Promise<Live> {
    const { app } = service;
    const scene = enter(name, { kind: "work", app, title });
    const isListener = often(12);
    const inCalendar = service.inCalendar && often(60);
    if (isListener && !inCalendar) scene.hiddenUntil = Number.POSITIVE_INFINITY;
    if (inCalendar)
      computer.events.push({
        id: scene.name,
        start: scene.from - between(0, 5) * MINUTE,
        end: scene.from + length,
        onlineUrlHost: "meet.example.com",
      });
    const how = `${isListener ? ", to listen" : ""}${inCalendar ? "" : ", in no calendar"}`;
    say(`${scene.name} begins${how}, for ${length / MINUTE} min`);
    const devices = { microphone: !isListener, speaker: true, isHeard: true };
    const use = computer.begin({ name: scene.name, app, title: "", ...devices });
    const call: Live = { scene, use, service, isListener, is: [] };
    // A window has its title a little later.
    await forMs(between(0, 3000));
    show(call);
    return call;
  }

  async function hangUp({ scene, use, service, is }: Live): Promise<void> {
    const endsByHand = often(40);
    if (endsByHand && often(30)) {
      end(scene);
      await forSeconds(1, 10);
    }
    say(`${scene.name} is over`);
    isAway = false;
    is.length = 0;
    if (service.app === TEAMS && often(30)) {
      // Its last screen asks how the call was, and keeps the speaker.
      scene.to = clock.now();
      computer.change(use, { microphone: false, isHeard: false, title: "Calendar | Microsoft Teams" });
      const screen = {
        from: scene.to,
        to: Number.POSITIVE_INFINITY,
        why: "Teams' last screen held the speaker",
      };
      unclear.push(screen);
      void forSeconds(20, 1200).then(() => {
        screen.to = clock.now();
        computer.end(use);
      });
    } else {
      leave(scene, use);
      if (service.left) computer.look(service.app, often(50) ? service.left : "New Tab");
    }
    if (often(25)) void forSeconds(1, 8).then(() => doBeside("room-talk"));
    if (endsByHand) {
      await forSeconds(1, 20);
      end();
    }
    if (often(10)) {
      await forSeconds(2, 50);
      await hungUp;
      await meet({ service, title: scene.title });
    }
  }

  /** People in the room, recorded by hand. Others may join them by a call. */
  async function meetInRoom(): Promise<void> {
    await record();
    const room = enter("room", { kind: "work", app: "", title: "" });
    say(`${room.name} begins`);
    const voices = computer.begin({
      ...{ name: room.name, app: "", title: "", isHeard: true },
      ...{ microphone: false, speaker: false },
    });
    await forSeconds(200, 900);
    if (often(40)) await doBeside("family");
    if (often(40)) {
      await joinRoom(room);
      await forSeconds(60, 600);
      return leave(room, voices);
    }
    await forSeconds(60, 600);
    leave(room, voices);
    say(`${room.name} is over`);
    if (often(50)) return end();
    // Only in the next call does one notice that it still records.
    const next = meet();
    await forSeconds(20, 60);
    end();
    await next;
  }

  /** They hang up when the recording has been ended. */
  async function joinRoom(room: Scene): Promise<void> {
    const guests = enter("guests", { kind: "work", app: "us.zoom.xos", title: "Zoom Meeting" });
    say(`${guests.name} join by Zoom`);
    const { name, app, title } = guests;
    const use = computer.begin({ name, app, title, microphone: true, speaker: true, isHeard: true });
    await forSeconds(300, 2400);
    end(room, guests);
    await forSeconds(1, 150);
    leave(guests, use);
  }

  /** A meeting on an application whose calls are private as a rule. */
  async function workOnWhatsApp(): Promise<void> {
    const at = { app: WHATSAPP, title: "WhatsApp", microphone: true, speaker: true };
    const use = computer.begin({ ...at, name: `work-on-whatsapp-${count + 1}`, isHeard: true });
    await forSeconds(5, 60);
    await record();
    const scene = enter("work-on-whatsapp", { kind: "work", ...at });
    say(`${scene.name} is recorded by hand`);
    for (let n = between(1, 4); n > 0; n--) {
      await forSeconds(120, 600);
      computer.change(use, { microphone: false });
      await (often(50) ? forSeconds(1, 4) : forSeconds(20, 300));
      computer.change(use, { microphone: true });
    }
    await forSeconds(60);
    leave(scene, use);
    await forSeconds(2, 20);
    end();
  }

  const betweenCalls = [
    () => doBeside("film"),
    () => doBeside("dictation"),
    () => doBeside("voice-note"),
    () => doBeside("family"),
    () => doBeside("family-in-a-tab"),
    () => doBeside("family-beside-mail"),
    async () => void doBeside("songs"),
    meetInRoom,
    workOnWhatsApp,
  ];

  /** Answers the application's question after a moment, when it is noticed. */
  async function answers(): Promise<void> {
    for (;;) {
      await forSeconds(5);
      if (isAway || recording.silence.view()?.phase !== "asking") continue;
      await forSeconds(5, 40);
      const isMeeting = scenes.some((scene) => isOn(scene) && scene.kind === "work");
      if (isMeeting) recording.silence.keep();
      else if (often(50)) recording.silence.end();
      say(`"Is the meeting still going?" ${isMeeting ? "It is" : "It isn't"}`);
    }
  }

  return {
    scenes,
    unclear,
    answers,
    /** The lid is closed in the middle of a call. */
    hasLeftOpen: () => leftOpen !== undefined,
    isWorking: () => scenes.some((scene) => isOn(scene) && scene.kind === "work"),
    async liveUntil(evening: number): Promise<void> {
      await leftOpen?.();
      leftOpen = undefined;
      while (clock.now() < evening) {
        await meet();
        await forSeconds(3, 15);
        await hungUp;
        await oneOf(betweenCalls)();
        lookAgain();
        await (often(30) ? forSeconds(3, 50) : forSeconds(60, 900));
      }
      if (often(70)) return;
      const call = await join("left-open", SERVICES[oneOf(Object.keys(SERVICES))]!, { length: 20 * MINUTE });
      await forSeconds(300, 900);
      computer.change(call.use, { isHeard: false });
      leftOpen = async () => {
        // The other side has long hung up.
        await forSeconds(5, 60);
        leave(call.scene, call.use);
      };
    },
  };
}
