// `npm run bench` measures everything; `npm run bench -- meetings` only that file of dev/bench.
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";

const wanted = process.argv.slice(2);
const files = readdirSync("dev/bench").filter(
  (name) => name.endsWith(".ts") && (wanted.length === 0 || wanted.includes(name.slice(0, -3))),
);
let status = files.length > 0 ? 0 : 1;
// One process for each: what one leaves in memory would change the next one's figures.
for (const file of files) {
  console.log(`\n${file.slice(0, -3)}`);
  const args = ["--expose-gc", "--import", "tsx", `dev/bench/${file}`];
  const done = spawnSync(process.execPath, args, { stdio: "inherit" });
  status ||= done.status ?? 1;
}
process.exit(status);
