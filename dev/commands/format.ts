import { spawnSync } from "node:child_process";

const done = spawnSync("npx", ["biome", "check", "--write", "."], { stdio: "inherit" });
process.exit(done.status ?? 1);
