import {
  type CallHelperCommand,
  type CallHelperLine,
  type CallRules,
  compileRules,
} from "../../src/calls/index.ts";
import type { PlayedApp, PlayedComputer } from "./computer.ts";

/** What the native companions tell of a real computer, told of a played one. */
export function tellOfComputer(
  rules: CallRules,
  look: () => PlayedComputer,
  say: (line: CallHelperLine) => void,
) {
  const { apps: known } = compileRules(rules);
  let told = new Map<number, PlayedApp>();

  /** The application as this system names it. */
  const bundleOf = ({ id }: PlayedApp) => known.find((rule) => rule.id === id)?.match[0] ?? id;

  /** Says what has changed since it last looked; asked for a snapshot, it tells of every process. */
  function tell(everything = false): void {
    const { apps, degraded } = look();
    const before = everything ? new Map<number, PlayedApp>() : told;
    told = new Map(apps.map((app) => [app.pid, { ...app }]));
    if (degraded) {
      say({ t: "device", input: apps.some(({ microphone }) => microphone) });
      return;
    }
    for (const app of before.values())
      if (!told.has(app.pid)) say({ t: "proc", state: "exit", pid: app.pid, bundle: bundleOf(app) });
    for (const app of apps) {
      const { pid, microphone, speaker } = app;
      const old = before.get(pid);
      if (old?.microphone === microphone && old.speaker === speaker) continue;
      say({ t: "audio", bundle: bundleOf(app), pid, input: microphone, output: speaker });
    }
  }

  return {
    hello: () =>
      say({
        t: "hello",
        mode: look().degraded ? "degraded" : "full",
        perms: { screen: true, calendar: "granted" },
      }),
    tell,
    answer(command: CallHelperCommand): void {
      const { apps, events = [] } = look();
      if (command.cmd === "snapshot") tell(true);
      if (command.cmd === "calendar") say({ t: "cal", req: command.req, state: "ok", events });
      if (command.cmd !== "titles") return;
      const wanted = "bundles" in command ? command.bundles : [command.bundle];
      for (const id of wanted) {
        const asked = apps.filter((app) => app.id === id);
        const titles = asked.flatMap((app) => app.titles);
        if (asked[0])
          say({
            t: "win",
            bundle: bundleOf(asked[0]),
            ...(titles.length > 0 ? { titles } : { title: null }),
          });
      }
    },
  };
}
