// `npm run bench` measures everything; `npm run bench -- meetings` only that file of dev/bench.
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";

const all = readdirSync("dev/bench").flatMap((name) => (name.endsWith(".ts") ? name.slice(0, -3) : []));
const wanted = process.argv.slice(2);
const unknown = wanted.find((name) => !all.includes(name));
if (unknown) {
  console.error(`Nothing measures "${unknown}". There are: ${all.join(", ")}.`);
  process.exit(2);
}
let status = 0;
// One process for each: what one leaves in memory would change the next one's figures.
for (const name of wanted.length > 0 ? wanted : all) {
  console.log(`\n${name}`);
  const args = ["--expose-gc", "--import", "tsx", `dev/bench/${name}.ts`];
  const done = spawnSync(process.execPath, args, { stdio: "inherit" });
  status ||= done.status ?? 1;
}
process.exit(status);
