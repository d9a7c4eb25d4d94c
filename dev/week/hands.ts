import type { Clock } from "../../src/base/clock.ts";
import type { openApplication } from "./application.ts";
import type { Chance } from "./chance.ts";
import type { Computer, Use } from "./computer.ts";
import type { Scene, Unclear } from "./scenes.ts";
import { ASIDES, type Aside, type AsideName, BROWSERS } from "./services.ts";

const SECOND = 1000;

export type World = {
  clock: Clock;
  chance: Chance;
  computer: Computer;
  application: Awaited<ReturnType<typeof openApplication>>;
  say(line: string): void;
};

/** What a person can do at any time, and the list of what really was. */
export function createHands({ clock, chance, computer, application, say }: World) {
  const { store, recording } = application;
  const { between } = chance;
  const scenes: Scene[] = [];
  const unclear: Unclear[] = [];
  /** Until then detection sees no new call, as far as the person knows. */
  const rest = { pausedUntil: 0, isOffFor: (_app: string) => false };
  let count = 0;
  /** Nobody begins anything else while they talk to the family. */
  let hungUp = Promise.resolve();

  const forMs = (ms: number) => new Promise<void>((done) => void clock.setTimeout(done, ms));
  const forSeconds = (least: number, most = least) => forMs(between(least * SECOND, most * SECOND));
  const isOn = ({ to }: Scene) => to === 0;

  function enter(name: string, facts: Pick<Scene, "kind" | "app" | "title">): Scene {
    const scene = {
      name: `${name}-${++count}`,
      ...facts,
      from: clock.now(),
      to: 0,
      hiddenUntil: rest.isOffFor(facts.app) ? Number.POSITIVE_INFINITY : rest.pausedUntil,
    };
    scenes.push(scene);
    return scene;
  }
  function leave(scene: Scene, use: Use): void {
    scene.to = clock.now();
    computer.end(use);
  }

  function doBeside(name: AsideName): Promise<void> {
    const { app, kind } = ASIDES[name];
    if (app && computer.isInUse(app) && !BROWSERS.includes(app)) return Promise.resolve();
    const done = live(name);
    if (kind === "private") hungUp = done;
    return done;
  }
  async function live(name: AsideName): Promise<void> {
    const { lasts, ...aside }: Aside = ASIDES[name];
    const scene = enter(name, aside);
    say(`  ${scene.name}`);
    computer.look(aside.app, aside.title);
    const use = computer.begin({ ...aside, name: scene.name, isHeard: aside.kind !== "music" });
    await forSeconds(...lasts);
    leave(scene, use);
    say(`  no more ${scene.name}`);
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

  return {
    ...{ scenes, unclear, rest, isOn, enter, leave, doBeside, refuse, end, record, forMs, forSeconds },
    hungUp: () => hungUp,
  };
}

export type Hands = ReturnType<typeof createHands>;
