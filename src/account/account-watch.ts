import type { Clock } from "../base/clock.ts";
import type { LogEvent } from "../base/log.ts";
import { singleFlight } from "../base/single-flight.ts";
import { codeOf } from "../client/index.ts";
import { watchOnline } from "./online-watch.ts";
import type { Parts } from "./parts.ts";

type AccountWatchDeps = Pick<Parts, "client" | "whoIsHere" | "catchUp"> & {
  clock: Clock;
  log: LogEvent;
  isOnline(): boolean;
  /** Opens the window, once, on what is known by then. */
  openFirst(): void;
  onNewGuest(): void;
  /** The account was asked for, whether or not the server has answered. */
  draw(): void;
  /** What was due has been done. */
  refresh(): void;
};

export type AccountWatch = ReturnType<typeof watchAccount>;

const TICK_MS = 5 * 60_000;
/** The window opens by then on the account that was here last, whether or not the server has answered. */
const KNOWN_MS = 1500;
/** A new person's window waits for the guest; a silent network must not keep them from the sign-in. */
const UNKNOWN_MS = 5000;

/**
 * Reads the account's record, or makes a guest, and then does what is due: at the start, every few minutes, and as soon
 * as the network is back.
 */
export function watchAccount(deps: AccountWatchDeps) {
  const { client, whoIsHere, catchUp, clock, log } = deps;
  let hasCaughtUp = false;

  /** Answers whether the server gave an account or a guest. */
  async function findPerson(): Promise<boolean> {
    const isNew = await whoIsHere.ensureGuest();
    if (isNew) {
      deps.onNewGuest();
      if (!hasCaughtUp) log("first-guest");
    }
    return isNew || (await whoIsHere.refreshMe());
  }

  async function catchUpOnce(): Promise<void> {
    hasCaughtUp = true;
    await catchUp.all();
    deps.refresh();
  }

  const look = singleFlight(async () => {
    const isFound = await findPerson();
    deps.draw();
    deps.openFirst();
    // Without the server the ends that failed would only use up their tries.
    if (!isFound) return;
    // The application may have started without a connection: then this is its first session.
    if (!hasCaughtUp) return catchUpOnce();
    await catchUp.again();
    deps.refresh();
  });
  const tick = () => void look().catch((error: unknown) => log("look-failed", { code: codeOf(error) }));

  const opening = clock.setTimeout(deps.openFirst, client.shownMe() ? KNOWN_MS : UNKNOWN_MS);
  const ticks = clock.setInterval(tick, TICK_MS);
  const stopLooking = watchOnline(clock, deps.isOnline, tick);
  tick();

  return {
    /** An account has signed in. */
    newSession: () => void catchUpOnce(),
    stop(): void {
      clock.clearTimeout(opening);
      clock.clearInterval(ticks);
      stopLooking();
    },
  };
}
