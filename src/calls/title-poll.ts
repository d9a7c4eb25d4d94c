import type { Clock, Timer } from "../base/clock.ts";
import type { CallTimings } from "./call-rules.ts";
import type { CompiledApp, CompiledRules } from "./compile-rules.ts";
import type { CallCountdown } from "./countdown.ts";
import type { CallFamily } from "./family.ts";
import type { CallHelperCommand } from "./protocol.ts";

type TitlePollDeps = {
  T: CallTimings;
  rules: CompiledRules;
  clock: Clock;
  families: ReadonlyMap<string, CallFamily>;
  isNever(rule: CompiledApp): boolean;
  /** The companion can't say by whom the microphone is used, and it is. */
  isDeviceOnly(): boolean;
  calls: Pick<CallCountdown, "recorded" | "isConfirmed">;
  helper: { isRunning(): boolean; send(command: CallHelperCommand): void };
};

/** Asks the companion for the titles of windows as long as they can tell something. */
export function createTitlePoll({ T, rules, clock, families, calls, helper, ...deps }: TitlePollDeps) {
  let poll: Timer | undefined;
  let req = 0;

  const isPolled = (family: CallFamily) =>
    !deps.isNever(family.rule) && (family.use.held || family.ep !== null);

  function askTitles(): void {
    const recorded = calls.recorded();
    // A lost line must never leave a recording without an end.
    if (recorded && calls.isConfirmed() && !deps.isDeviceOnly() && !recorded.use.held)
      recorded.freeAt ??= clock.awake();
    for (const family of families.values())
      if (isPolled(family))
        helper.send({ cmd: "titles", req: ++req, bundle: family.id, pids: [...family.procs.keys()] });
    if (!deps.isDeviceOnly()) return;
    const bundles = rules.apps.filter(({ policy }) => policy !== "never").map(({ id }) => id);
    helper.send({ cmd: "titles", req: ++req, bundles, pids: [] });
  }

  function stop(): void {
    clock.clearInterval(poll);
    poll = undefined;
  }

  return {
    nextRequest: () => ++req,
    /** Begins or ends the questions, as what is known of the calls asks for. */
    watchTitles(): void {
      const isNeeded = helper.isRunning() && (deps.isDeviceOnly() || [...families.values()].some(isPolled));
      if (!isNeeded) stop();
      else if (!poll) {
        poll = clock.setInterval(askTitles, T.titlePollMs);
        askTitles();
      }
    },
    stop,
  };
}
