import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { removeFolder } from "../../src/base/testing/temp-folder.ts";
import { programOf } from "../build/program-of.ts";
import { buildRelease } from "../build/release.ts";
import { playCalls } from "../calls/computer.ts";
import { testSpeech } from "../speech/for-tests.ts";
import { anHourLong } from "./samples/an-hour-long.ts";
import { writeRecord } from "./samples/write-record.ts";

const MEETINGS = 5000;

const sample = fileURLToPath(new URL("../samples/meeting.wav", import.meta.url));
const home = mkdtempSync(join(tmpdir(), "quorvel-bench-"));
try {
  const built = join(home, "application");
  await buildRelease(process.cwd(), built, "dev/bench/programs/measured-application.ts");
  const { server, modelEn, vad } = await testSpeech();
  const computer = join(home, "computer.json");
  for (const name of ["teams", "zoom", "meet"] as const) playCalls(computer).open(name);
  const companion = [...programOf(new URL("../calls/companion.ts", import.meta.url)), computer];
  const run = (env: NodeJS.ProcessEnv = {}) => {
    const { stdout } = spawnSync(process.execPath, [join(built, "src/main.js")], {
      encoding: "utf8",
      stdio: ["ignore", "pipe", "inherit"],
      env: {
        PATH: process.env.PATH,
        HOME: home,
        HEAR: sample,
        CALL_COMPANION: JSON.stringify(companion),
        QUORVEL_WHISPER_SERVER: server,
        QUORVEL_WHISPER_MODEL: modelEn,
        QUORVEL_WHISPER_VAD: vad,
        ...env,
      },
    });
    return JSON.parse(stdout);
  };
  const { trayMs, atRest, recording, recorded } = run();
  if (recorded < 10) throw new Error("The application did not record.");
  const percent = (share: number) => `${(share * 100).toFixed(2)} %`;
  console.log(
    `  from process start to a usable tray, less the browser's start: ${trayMs.toFixed(0)} ms (goal 500 ms)`,
  );
  console.log(`  the main process's share of one core while recording: ${percent(recording)} (goal 5 %)`);
  console.log(`  and at rest, with three call applications open: ${percent(atRest)} (goal 0.5 %)`);

  addMeetings();
  const [first, ...next] = [1, 2, 3, 4].map(() => run({ TRAY_ONLY: "1" }).trayMs as number);
  const usual = Math.min(...next).toFixed(0);
  console.log(`  the same with ${MEETINGS} meetings of an hour each: ${usual} ms (goal 500 ms);`);
  console.log(`    ${first!.toFixed(0)} ms once, when their list has yet to be made`);
} finally {
  // The last run's browser ends after its application.
  await removeFolder(home);
}

/** As years of use leave them, each with its folder for people. */
function addMeetings(): void {
  for (let n = 0; n < MEETINGS; n++) {
    const record = anHourLong(n, join(home, "Meetings"));
    const meetings = join(home, ".quorvel/brain/meetings");
    writeRecord(meetings, record);
    for (const made of [join(meetings, record.id, "segments"), record.exportDir])
      mkdirSync(made, { recursive: true });
    writeFileSync(join(record.exportDir, "Budget.meeting"), "{}");
  }
}
