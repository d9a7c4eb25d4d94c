import { createCalls } from "./calls.ts";
import { createHands, type World } from "./hands.ts";
import type { Scene } from "./scenes.ts";
import { SERVICES, TEAMS, WHATSAPP } from "./services.ts";
import { createWishes, DECLINE } from "./wishes.ts";

const MINUTE = 60_000;

/** One person's working days at the computer. */
export function createPerson(world: World) {
  const { clock, chance, computer, application, say } = world;
  const { recording, keys } = application;
  const { often, between, oneOf } = chance;
  const hands = createHands(world);
  const { scenes, unclear, isOn, enter, leave, doBeside, hungUp, end, record, forSeconds } = hands;
  const { wishes, lookAgain } = createWishes(world, hands);
  const { meet, join, isAway } = createCalls(world, hands, wishes);
  /** A call was left open in the evening. */
  let leftOpen: (() => Promise<void>) | undefined;

  /** People in the room, recorded by hand. Others may join them by a call. */
  async function meetInRoom(): Promise<void> {
    // Without detection nobody could know of a private call.
    lookAgain();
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
    const use = computer.begin({ ...at, name: `work-on-whatsapp-${scenes.length + 1}`, isHeard: true });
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
    // Nobody could tell it from a private call that follows at once.
    await forSeconds(60);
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
      if (isAway() || recording.silence.view()?.phase !== "asking") continue;
      await forSeconds(5, 40);
      // Who has just joined a call knows that the last one is over.
      const isMeeting = scenes.some(
        (scene) => isOn(scene) && scene.kind === "work" && clock.now() - scene.from > MINUTE,
      );
      if (isMeeting) recording.silence.keep();
      else if (often(50)) recording.silence.end();
      say(`"Is the meeting still going?" ${isMeeting ? "It is" : "It isn't"}`);
    }
  }

  /** Whoever has pressed End is asked anew when they come back to the call, and says No. */
  async function declines(): Promise<void> {
    for (;;) {
      await forSeconds(2, 6);
      const on = scenes.filter((scene) => isOn(scene) && scene.kind === "work");
      const isEnded = on.every(
        ({ refusedAt, isDeclined }) => !isDeclined && clock.now() - refusedAt! > MINUTE,
      );
      if (!isAway() && keys.has(DECLINE) && on.length > 0 && isEnded) keys.get(DECLINE)!();
    }
  }

  return {
    scenes,
    unclear,
    attend: () => void Promise.all([answers(), declines()]),
    /** The lid is closed in the middle of a call. */
    hasLeftOpen: () => leftOpen !== undefined,
    isWorking: () => scenes.some((scene) => isOn(scene) && scene.kind === "work"),
    async liveUntil(evening: number): Promise<void> {
      await leftOpen?.();
      leftOpen = undefined;
      // A channel has a title like a call's.
      computer.look(TEAMS, `${oneOf(["Calendar", "General (Marketing)"])} | Microsoft Teams`);
      while (clock.now() < evening) {
        await meet();
        await forSeconds(3, 15);
        await hungUp();
        await oneOf(betweenCalls)();
        lookAgain();
        await hungUp();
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
        await forSeconds(3, 15);
      };
    },
  };
}
