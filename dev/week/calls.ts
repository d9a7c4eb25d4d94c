import type { Use } from "./computer.ts";
import { HABITS, type Habit, MUTES_AND_TURNS_AWAY, type State, TURNS_AWAY, WAITS } from "./habits.ts";
import type { Hands, World } from "./hands.ts";
import type { Scene } from "./scenes.ts";
import { BROWSERS, FREE_WHEN_MUTED, keepsTitle, SERVICES, type Service, TEAMS } from "./services.ts";
import type { createWishes } from "./wishes.ts";

type Live = { scene: Scene; use: Use; service: Service; isListener: boolean; is: State[] };

const SECOND = 1000;
const MINUTE = 60_000;
/** No title tells of the call meanwhile. */
const HIDING: State[] = ["elsewhere", "renamed"];

/** Calls from the first moment to the last, with all that happens to people in them. */
export function createCalls(
  { clock, chance, computer, application, say }: World,
  { scenes, unclear, isOn, enter, leave, doBeside, hungUp, end, forMs, forSeconds }: Hands,
  wishes: ReturnType<typeof createWishes>["wishes"],
) {
  const { often, between, oneOf } = chance;
  let isAway = false;
  let lostAt = 0;
  /** The page of the next call of each service, once somebody has looked at it. */
  const seen = new Map<Service, string>();

  function titleOfNext(service: Service): string {
    const title = seen.get(service) ?? service.title(scenes.length);
    seen.set(service, title);
    return title;
  }

  /** What the computer shows of a call follows from what is different now. */
  function show({ scene, use, service, isListener, is }: Live): void {
    if (!isOn(scene)) return;
    const { app } = service;
    const has = (state: State) => is.includes(state);
    const isOffline = has("offline");
    const isQuiet = isOffline || has("silent");
    // Teams' last screen looks the same.
    if (app === TEAMS && (isListener || has("muted")) && has("renamed") && isQuiet && !scene.refusedAt)
      scene.excuse ??= "muted in Teams, with a renamed window, while nobody spoke";
    if (isOffline) lostAt = clock.now();
    const isBackSoon = clock.now() - lostAt < 35 * SECOND;
    if (isBackSoon && lostAt - (scene.refusedAt ?? 0) < 3 * MINUTE && !scene.isDeclined)
      scene.excuse ??= "the connection was lost around End, as if somebody had hung up";
    if (isBackSoon && has("at the next call's page"))
      scene.excuse ??= "the connection was lost as somebody looked at the next call's page";
    if (has("elsewhere") && has("away from the desk"))
      scene.excuse ??= "nobody at the desk, and the call's page out of sight";
    const isMuted = has("muted") && FREE_WHEN_MUTED.includes(app);
    // A call that isn't joined yet shows people their picture, and takes the microphone.
    const isAtNext = has("at the next call's page");
    const elsewhere = isAtNext ? titleOfNext(service) : "Quarterly report";
    if (BROWSERS.includes(app)) computer.look(app, has("elsewhere") ? elsewhere : scene.title);
    computer.change(use, {
      microphone: isAtNext || (!isOffline && !isListener && !isMuted && !has("without a headset")),
      speaker: !isOffline,
      isHeard: !isOffline && !has("silent"),
      title: has("renamed") ? "Quarterly report" : scene.title,
    });
    isAway = has("away from the desk");
  }

  /** A pause of detection may have ended while nothing showed the call. */
  function stayHidden(scene: Scene): void {
    if (scene.hiddenUntil > scene.from && !application.store.active())
      scene.hiddenUntil = Math.max(scene.hiddenUntil, clock.now());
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
      if (HIDING.includes(state)) stayHidden(call.scene);
      show(call);
    }
    say(`  no longer ${name}`);
  }

  async function meet(last?: { service: Service; title: string }): Promise<void> {
    const name = oneOf(Object.keys(SERVICES));
    const service = last?.service ?? SERVICES[name]!;
    const comesFromFamily = !last && often(8);
    if (comesFromFamily) {
      void doBeside("last-words-at-home");
      await (often(50) ? hungUp().then(() => forSeconds(4, 20)) : forSeconds(5, 100));
    }
    const length = between(3, last ? 10 : 45) * MINUTE;
    const isInvited = !last && (await invite(service, length));
    const call = await join(last ? "called-back" : name, service, { length, title: last?.title, isInvited });
    if (last && call.isListener && BROWSERS.includes(service.app))
      call.scene.excuse ??= "only listened to in the page of the last call, where songs look the same";
    if (comesFromFamily && often(50))
      void forSeconds(10, 50)
        .then(hungUp)
        .then(() => forSeconds(5, 50))
        .then(() => doBeside("family"));
    await attend(call, length);
  }

  async function attend(call: Live, length: number): Promise<void> {
    const { service } = call;
    if (often(10))
      void during(call, "waits for the others", WAITS).then(() => {
        // The recording of silence has ended by then, and nothing is seen of the call until somebody looks.
        if (clock.now() - call.scene.from > 15 * MINUTE && call.is.includes("elsewhere"))
          call.scene.excuse ??= "nobody came for a quarter of an hour, and then the page was out of sight";
      });
    if (often(20)) void wishes[oneOf(Object.keys(wishes))]!(call);

    const endsAt = call.scene.from + length;
    const fitting = Object.entries(HABITS).filter(([, { where }]) => where?.(service) ?? true);
    while (clock.now() < endsAt) {
      await forMs(Math.min(between(20, 600) * SECOND, endsAt - clock.now()));
      if (clock.now() < endsAt) void during(call, ...oneOf(fitting));
    }
    await hangUp(call);
  }

  /** Answers whether the next call stands in the calendar. What does is there before it is joined. */
  async function invite({ inCalendar }: Service, length: number): Promise<boolean> {
    if (!inCalendar || !often(60)) return false;
    const joinedAt = clock.now() + MINUTE;
    computer.events.push({
      id: `event-${computer.events.length}`,
      start: joinedAt - between(0, 5) * MINUTE,
      end: joinedAt + length,
      onlineUrlHost: "meet.example.com",
    });
    await forMs(MINUTE);
    return true;
  }

  async function join(
    name: string,
    service: Service,
    how: { length: number; title?: string | undefined; isInvited?: boolean },
  ): Promise<Live> {
    const { length, title = titleOfNext(service), isInvited = false } = how;
    const { app } = service;
    seen.delete(service);
    const scene = enter(name, { kind: "work", app, title });
    const isListener = often(12);
    if (isListener && !isInvited) scene.hiddenUntil = Number.POSITIVE_INFINITY;
    if (isListener && scenes.some((one) => one.kind === "music" && one.app === app && isOn(one)))
      scene.excuse = "only listened to, beside songs in the same browser";
    const kind = `${isListener ? ", to listen" : ""}${isInvited ? "" : ", in no calendar"}`;
    say(`${scene.name} begins${kind}, for ${length / MINUTE} min`);
    if (BROWSERS.includes(app)) computer.look(app, title);
    const devices = { microphone: !isListener, speaker: true, isHeard: true };
    const use = computer.begin({ name: scene.name, app, title: "", ...devices });
    const call: Live = { scene, use, service, isListener, is: [] };
    // A window has its title a little later.
    await forMs(between(0, 3000));
    show(call);
    return call;
  }

  /** The next call is joined in another tab of the browser before this one is left. */
  async function joinBeside(last: Live): Promise<void> {
    await hungUp();
    const { scene, use, service } = last;
    const nextService = oneOf(Object.values(SERVICES).filter(({ app }) => app === service.app));
    const length = between(3, 45) * MINUTE;
    const isInvited = await invite(nextService, length);
    const next = await join("joined-beside", nextService, { length, isInvited });
    await forSeconds(2, 20);
    let lookedSince = next.scene.from;
    if (often(50)) {
      computer.look(service.app, scene.title);
      await forSeconds(2, 8);
      lookedSince = clock.now();
    }
    say(`${scene.name} is over`);
    last.is.length = 0;
    leave(scene, use);
    show(next);
    // Until then they may only have looked at its page.
    next.scene.hiddenUntil = Math.max(next.scene.hiddenUntil, clock.now() + MINUTE);
    if (!keepsTitle(nextService))
      next.scene.excuse =
        "joined before the last one was left, in a page that may be a channel or the last one's by another name";
    void forSeconds(5, 50).then(() => {
      const habit = often(50) ? TURNS_AWAY : MUTES_AND_TURNS_AWAY;
      const isMuteSeen = habit !== TURNS_AWAY && FREE_WHEN_MUTED.includes(service.app);
      // A microphone that is muted there tells sooner, and beside a refused call people may read the page for long.
      const readS = scene.refusedAt ? 180 : 45;
      if (clock.now() - lookedSince < (isMuteSeen ? 12 : readS) * SECOND)
        next.scene.excuse ??=
          "joined before the last one was left, and looked at no longer than a page in passing";
      return during(next, "turns to something else", habit);
    });
    await attend(next, length);
  }

  /** The window of the next call is open before this one is left. */
  async function openNext(last: Live): Promise<void> {
    await hungUp();
    const { scene, use, service } = last;
    last.is.length = 0;
    show(last);
    const length = between(3, 45) * MINUTE;
    const isInvited = await invite(service, length);
    const window = { name: "", app: service.app, title: titleOfNext(service) };
    const preview = computer.begin({ ...window, microphone: true, speaker: false, isHeard: false });
    say(`  the next call's window is open`);
    await forSeconds(4, 20);
    say(`${scene.name} is over`);
    leave(scene, use);
    await forSeconds(1, 4);
    const next = await join("next-window", service, { length, isInvited });
    computer.end(preview);
    if (next.isListener)
      next.scene.excuse =
        "only listened to in a window that was open before: a chat beside the last screen looks the same";
    await attend(next, length);
  }

  async function hangUp(call: Live): Promise<void> {
    const { scene, use, service, is } = call;
    if (is.some((state) => HIDING.includes(state))) stayHidden(scene);
    if (service.app === TEAMS && often(15)) return openNext(call);
    if (BROWSERS.includes(service.app) && !is.includes("elsewhere") && often(15)) return joinBeside(call);
    const endsByHand = often(40);
    if (endsByHand && often(30)) {
      end(scene);
      await forSeconds(1, 10);
    }
    say(`${scene.name} is over`);
    if (is.includes("elsewhere")) {
      const why = "a call ended out of sight, and another page of its browser took the microphone";
      unclear.push({ from: clock.now(), to: clock.now() + 8 * MINUTE, why });
    }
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
      // The page may stay open, until another one is opened in its place.
      if (service.left) computer.look(service.app, oneOf([service.left, "New Tab", scene.title]));
    }
    if (often(25)) void forSeconds(1, 8).then(() => doBeside("room-talk"));
    if (endsByHand) {
      await forSeconds(1, 20);
      end();
    }
    if (often(10)) {
      await forSeconds(5, 50);
      await hungUp();
      await meet({ service, title: scene.title });
    }
  }

  return { meet, join, isAway: () => isAway };
}
