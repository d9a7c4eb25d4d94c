import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { buildRelease } from "../build/release.ts";
import { testSpeech } from "../speech/for-tests.ts";

const sample = fileURLToPath(new URL("../samples/meeting.wav", import.meta.url));
const home = mkdtempSync(join(tmpdir(), "quorvel-bench-"));
try {
  const built = join(home, "application");
  await buildRelease(process.cwd(), built, "dev/bench/programs/measured-application.ts");
  const { server, modelEn, vad } = await testSpeech();
  const { stdout } = spawnSync(process.execPath, [join(built, "src/main.js")], {
    encoding: "utf8",
    stdio: ["ignore", "pipe", "inherit"],
    env: {
      PATH: process.env.PATH,
      HOME: home,
      HEAR: sample,
      QUORVEL_WHISPER_SERVER: server,
      QUORVEL_WHISPER_MODEL: modelEn,
      QUORVEL_WHISPER_VAD: vad,
    },
  });
  const { trayMs, atRest, recording, recorded } = JSON.parse(stdout);
  if (recorded < 10) throw new Error("The application did not record.");
  const percent = (share: number) => `${(share * 100).toFixed(2)} %`;
  console.log(
    `  from process start to a usable tray, less the browser's start: ${trayMs.toFixed(0)} ms (goal 500 ms)`,
  );
  console.log(`  the main process's share of one core while recording: ${percent(recording)} (goal 5 %)`);
  console.log(`  and at rest: ${percent(atRest)} (goal 0.5 %)`);
} finally {
  rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
}
