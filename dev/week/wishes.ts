/*
 * Plays what a person does about detection and recording while a call is on, and notes what the
 * application can then still be held to. Each wish waits on the clock, acts by a key, the tray or
 * a crash of the companion, and leaves its marks on the scenes, `rest` or `unclear`; the verdict
 * reads the scenes and `unclear`. Wishes that leave detection off put their way back into
 * `restore`, which waits there until `lookAgain` is called.
 */
import type { Hands, World } from "./hands.ts";
import type { Scene, Unclear } from "./scenes.ts";
import { IN_TRAY, isNameless, type Service, WHATSAPP } from "./services.ts";

/** The keys that decline a call. */
export const DECLINE = "Control+Alt+Shift+C";
const HOUR = 3_600_000;

type InCall = { scene: Scene; service: Service };

/** What a person wants of the application in a call, once in a while. */
export function createWishes(
  { clock, chance, computer, application, say }: World,
  { scenes, rest, unclear, isOn, refuse, end, forSeconds }: Hands,
) {
  const { store, keys, choose } = application;
  const { often } = chance;
  // A recording from before the call doesn't count: for a call that began at second 100, one
  // started at 108 does and one at 90 doesn't.
  const isRecorded = ({ from }: Scene) =>
    store.active() && store.cur?.detect.auto && store.cur.startedAt >= from;
  /** Has detection look again. */
  let restore: (() => void) | undefined;

  const wishes: Record<string, (call: InCall) => Promise<void>> = {
    async "says No"(call) {
      const { scene } = call;
      // Gives up after 91 waits of a second, or once the call is over.
      for (let waited = 0; !keys.has(DECLINE); waited++) {
        if (waited > 90 || !isOn(scene)) return;
        await forSeconds(1);
      }
      await forSeconds(1, 7);
      if (!keys.has(DECLINE) || !isOn(scene)) return;
      say(`No to ${scene.name}`);
      refuse(scene);
      // Keeps `declines` in person.ts from pressing the key again while this call is on.
      scene.isDeclined = true;
      keys.get(DECLINE)?.();
      if (often(40)) {
        await forSeconds(5, 600);
        say("detection is paused for an hour");
        choose("Pause detection");
        // A pause at 10:00 hides the unrecorded calls until 11:00; `Math.max` keeps a later or
        // endless `hiddenUntil`.
        rest.pausedUntil = clock.now() + HOUR;
        // Another call may have been joined just now.
        for (const other of scenes.filter(isOn))
          if (!isRecorded(other)) other.hiddenUntil = Math.max(other.hiddenUntil, rest.pausedUntil);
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
      if (scene.refusedAt && isNameless(service))
        scene.excuse = "detection was switched off and on, and all calls have one name";
      say("detection off");
      choose("Auto-detect");
      await forSeconds(2, 40);
      for (const call of scenes.filter(isOn))
        if (call.app === WHATSAPP)
          call.excuse ??= "it was on when detection began to look, and might have been private";
      say("detection on");
      switchOn();
    },
    async "switches detection off"() {
      await forSeconds(30, 600);
      // Whoever records by hand wants to be warned of a private call.
      if (store.active() && !store.cur?.detect.auto) return;
      restUntilRestored("detection off", { press: () => choose("Auto-detect"), back: switchOn });
    },
    async "chooses Never for the application"({ service: { app } }) {
      await forSeconds(30, 600);
      // Safari and Firefox have no name here, so for a call in them nothing is pressed or marked.
      const name = IN_TRAY[app];
      const press = () => choose(`Never record ${name}`);
      if (name) restUntilRestored(`never ${name}`, { app, press, back: press });
    },
    async "loses the companion for good"() {
      await forSeconds(30, 600);
      for (let times = 0; times < 4; times++) {
        await forSeconds(9);
        computer.crash();
      }
      const without: Unclear = {
        from: clock.now(),
        to: Number.POSITIVE_INFINITY,
        why: "there was no companion",
        isBlind: true,
      };
      // `back` closes this span through the same object; until then it has no end.
      unclear.push(without);
      restUntilRestored("the companion has given up", {
        back() {
          without.to = clock.now();
          choose("Auto-detect");
          switchOn();
        },
      });
    },
  };

  // The tray's entry is a toggle, so this is right only while detection is off. It lifts a pause
  // as well.
  function switchOn(): void {
    choose("Auto-detect");
    rest.pausedUntil = 0;
  }
  function restUntilRestored(
    why: string,
    { app, press, back }: { app?: string; press?(): void; back(): void },
  ): void {
    // One way back is held at a time; a second would overwrite it.
    if (restore) return;
    say(why);
    rest.isOffFor = (each) => !app || each === app;
    for (const scene of scenes.filter((one) => isOn(one) && rest.isOffFor(one.app))) {
      // In its countdown, "Never" is a No.
      if (app && keys.has(DECLINE)) refuse(scene);
      else if (!isRecorded(scene)) scene.hiddenUntil = Number.POSITIVE_INFINITY;
    }
    // Comes after the loop, which must see the keys and the recording as they were before the
    // click.
    press?.();
    restore = back;
  }
  function lookAgain(): void {
    if (!restore) return;
    say("detection looks again");
    restore();
    restore = undefined;
    rest.isOffFor = () => false;
  }

  return { wishes, lookAgain };
}
