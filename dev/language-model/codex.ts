// Stands in for a command line that answers one prompt and tells how far it is, a JSON object a line. It takes a while
// to end after its answer. `CODEX_DOES` has it misbehave.
import { spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { draftIn, tidied } from "./plain-rules.ts";

const args = process.argv.slice(2);
const output = args[args.indexOf("-o") + 1]!;
const prompt = args.at(-1)!;
const does = process.env.CODEX_DOES;
const print = (line: object) => console.log(JSON.stringify(line));
const say = (text: string) => print({ type: "item.completed", item: { type: "agent_message", text } });

if (args[0] !== "exec" || prompt.startsWith("-")) {
  console.error("error: unexpected argument");
  process.exit(2);
}
print({ type: "thread.started" });
console.log("not a JSON line");
const answer = tidied(draftIn(prompt) ?? "");
if (does === "limit") {
  console.error("You have hit your usage limit.");
  process.exit(1);
} else if (does === "fail") process.exit(3);
else if (does === "file") writeFileSync(output, answer);
else {
  // Whatever it starts must end with it, too.
  const child = spawn(process.execPath, ["-e", "setTimeout(() => {}, 60_000)"], { stdio: "inherit" });
  if (process.env.CODEX_PIDS) writeFileSync(process.env.CODEX_PIDS, `${process.pid} ${child.pid}`);
  if (does !== "hang") {
    say("  ");
    say(answer);
  }
  setTimeout(() => writeFileSync(output, answer), 60_000);
}
