// A stand-in for the call-detection companion: `companion.ts COMPUTER RULES`. It tells of the applications of a played
// computer what the native programs tell of a real one, a JSON object a line.
import { watch } from "node:fs";
import { basename, dirname } from "node:path";
import { createInterface } from "node:readline";
import { type CallHelperLine, readCallRules } from "../../src/calls/index.ts";
import { tellOfComputer } from "./companion-lines.ts";
import { changeComputer, type PlayedComputer, readComputer } from "./computer.ts";

const ALIVE_MS = 4000;

const [computerFile = "", rulesFile = ""] = process.argv.slice(2);
const say = (line: CallHelperLine) => {
  if (!readComputer(computerFile).silent) process.stdout.write(`${JSON.stringify(line)}\n`);
};
const { hello, tell, answer } = tellOfComputer(
  readCallRules(rulesFile, "", () => {}),
  look,
  say,
);

function look(): PlayedComputer {
  const computer = readComputer(computerFile);
  if (computer.dies) {
    changeComputer(computerFile, (now) => {
      now.dies = (now.dies ?? 1) - 1;
    });
    process.kill(process.pid, "SIGKILL");
  }
  return computer;
}

hello();
watch(dirname(computerFile), (_, name) => name === basename(computerFile) && tell());
setInterval(() => say({ t: "alive" }), ALIVE_MS);
createInterface({ input: process.stdin })
  .on("line", (line) => {
    const command = JSON.parse(line);
    if (command.cmd === "quit") process.exit(0);
    answer(command);
  })
  // The application has ended.
  .on("close", () => process.exit(0));
