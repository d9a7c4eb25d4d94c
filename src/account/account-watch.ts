import type { Clock, Timer } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { within } from "../base/within.ts";
import { codeOf } from "../client/index.ts";
import { watchOnline } from "./online-watch.ts";
import type { Parts } from "./parts.ts";

type AccountWatchDeps = Pick<Parts, "client" | "whoIsHere" | "catchUp"> & {
  clock: Clock;
  log: LogEvent;
  isOnline(): boolean;
  /** Opens the window, on what is known by then. */
  openFirst(): void;
  onNewGuest(): void;
  /** The account was asked for, whether or not the server has answered. */
  draw(): void;
  /** What was due has been done. */
  refresh(): void;
};

export type AccountWatch = ReturnType<typeof watchAccount>;

const TICK_MS = 5 * 60_000;
/** The window opens by then, whether or not the server has answered. */
const FIRST_VIEW_MS = 1500;
/** A silent network must not keep anybody from the sign-in. */
const OPENING_MS = 5000;
/** Nobody should look at the sign-in for minutes because the server missed the first question. */
const SOONER_MS = 3000;

/**
 * Reads the account's record, or makes a guest, and then does what is due: at the start, soon again until the server has
 * answered, every few minutes, and as soon as the network is back.
 */
export function watchAccount(deps: AccountWatchDeps) {
  const { client, whoIsHere, catchUp, clock, log, draw, refresh } = deps;
  /** Until the server has first answered, but not for long: the window shows neither Home nor the sign-in yet. */
  let isOpening = true;
  let isFirstShown = false;
  let isTicking = false;
  let hasCaughtUp = false;
  let sooner: Timer | undefined;

  /** Reads the account's record, or makes a guest where nobody is signed in. False while the server can't be reached. */
  async function findPerson(): Promise<boolean> {
    try {
      const isNew = await whoIsHere.ensureGuest();
      if (isNew) {
        deps.onNewGuest();
        if (!hasCaughtUp) log("first-guest");
      }
      return isNew || (await whoIsHere.refreshMe());
    } finally {
      isOpening = false;
      draw();
    }
  }

  /** Does what is due once for each session. */
  async function catchUpOnce(): Promise<void> {
    // A meeting that an earlier run left would otherwise wait for ever.
    if (whoIsHere.isNobody()) await catchUp.finishInterrupted();
    if (hasCaughtUp || !client.getMe()) return;
    hasCaughtUp = true;
    await catchUp.all();
  }

  async function open(): Promise<void> {
    const finding = findPerson();
    await within(clock, finding, FIRST_VIEW_MS, "the account").catch(() => {});
    isFirstShown = true;
    deps.openFirst();
    lookSooner(SOONER_MS);
    await finding;
    await catchUpOnce();
    refresh();
  }

  async function lookAgain(): Promise<void> {
    const isFound = await findPerson();
    // Without the server the ends that failed would only use up their tries. And the application may have started
    // without a connection: then this is its first session.
    if (isFound && hasCaughtUp) await catchUp.again();
    else await catchUpOnce();
  }

  function tick(): void {
    if (!isFirstShown || isTicking) return;
    isTicking = true;
    lookAgain()
      .catch((error: unknown) => log("tick-failed", { code: codeOf(error) }))
      .finally(() => {
        isTicking = false;
        refresh();
      });
  }

  /**
   * Until the server has answered, each look comes after twice the time of the last. None waits for the one
   * before: a request to a silent server hangs for half a minute, and the server may be back long before that.
   */
  function lookSooner(ms: number): void {
    if (ms >= TICK_MS || !whoIsHere.mayFind()) return;
    sooner = clock.setTimeout(() => {
      if (client.getMe()) return;
      void findPerson().then(async (isFound) => {
        if (!isFound) return;
        await catchUpOnce();
        refresh();
      });
      lookSooner(2 * ms);
    }, ms);
  }

  const opening = clock.setTimeout(() => {
    isOpening = false;
    draw();
  }, OPENING_MS);
  const ticks = clock.setInterval(tick, TICK_MS);
  const stopLooking = watchOnline(clock, deps.isOnline, tick);
  open().catch((error: unknown) => log("start-failed", { code: codeOf(error) }));

  return {
    isOpening: () => isOpening,
    /** Somebody has signed in. */
    newSession(): void {
      hasCaughtUp = true;
      void catchUp.all().then(refresh);
    },
    stop(): void {
      clock.clearInterval(ticks);
      clock.clearTimeout(sooner);
      clock.clearTimeout(opening);
      stopLooking();
    },
  };
}
