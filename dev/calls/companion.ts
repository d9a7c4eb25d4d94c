// A stand-in for the call-detection companion: `companion.ts COMPUTER RULES`. It tells of the applications of a played
// computer what the native programs tell of a real one, a JSON object a line.
import { watch } from "node:fs";
import { basename, dirname } from "node:path";
import { createInterface } from "node:readline";
import {
  type CallHelperCommand,
  type CallHelperLine,
  compileRules,
  readCallRules,
} from "../../src/calls/index.ts";
import { changeComputer, type PlayedApp, readComputer } from "./computer.ts";

const ALIVE_MS = 4000;

const [computerFile = "", rulesFile = ""] = process.argv.slice(2);
const { apps: rules } = compileRules(readCallRules(rulesFile, "", () => {}));
/** The application as this system names it. */
const bundleOf = ({ id }: PlayedApp) => rules.find((rule) => rule.id === id)?.match[0] ?? id;
const say = (line: CallHelperLine) => {
  if (!readComputer(computerFile).silent) process.stdout.write(`${JSON.stringify(line)}\n`);
};
const mode = () => (readComputer(computerFile).degraded ? "degraded" : "full");
let known = new Map<number, PlayedApp>();

/** Says what has changed since it last looked; asked for a snapshot, it tells of every process. */
function tell(everything = false): void {
  const { apps, degraded, dies = 0 } = readComputer(computerFile);
  if (dies > 0) {
    changeComputer(computerFile, (computer) => {
      computer.dies = dies - 1;
    });
    process.kill(process.pid, "SIGKILL");
  }
  const before = everything ? new Map<number, PlayedApp>() : known;
  known = new Map(apps.map((app) => [app.pid, app]));
  if (degraded) {
    say({ t: "device", input: apps.some(({ microphone }) => microphone) });
    return;
  }
  for (const app of before.values())
    if (!known.has(app.pid)) say({ t: "proc", state: "exit", pid: app.pid, bundle: bundleOf(app) });
  for (const app of apps) {
    const { pid, microphone, speaker } = app;
    const old = before.get(pid);
    if (old?.microphone === microphone && old.speaker === speaker) continue;
    say({ t: "audio", bundle: bundleOf(app), pid, input: microphone, output: speaker });
  }
}

function answer(command: CallHelperCommand): void {
  const { apps, events = [] } = readComputer(computerFile);
  if (command.cmd === "quit") process.exit(0);
  if (command.cmd === "snapshot") tell(true);
  if (command.cmd === "calendar") say({ t: "cal", req: command.req, state: "ok", events });
  if (command.cmd !== "titles") return;
  const wanted = "bundles" in command ? command.bundles : [command.bundle];
  for (const id of wanted) {
    const asked = apps.filter((app) => app.id === id);
    const titles = asked.flatMap((app) => app.titles);
    if (asked[0])
      say({ t: "win", bundle: bundleOf(asked[0]), ...(titles.length > 0 ? { titles } : { title: null }) });
  }
}

say({ t: "hello", mode: mode(), perms: { screen: true, calendar: "granted" } });
watch(dirname(computerFile), (_, name) => name === basename(computerFile) && tell());
setInterval(() => say({ t: "alive" }), ALIVE_MS);
createInterface({ input: process.stdin })
  .on("line", (line) => answer(JSON.parse(line)))
  // The application is gone, however it ended.
  .on("close", () => process.exit(0));
