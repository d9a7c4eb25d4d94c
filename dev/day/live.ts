import { copyFileSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { availableParallelism, loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { wavOf } from "../../src/base/wav.ts";
import { startServer } from "../server/start-server.ts";
import { numbersIn, soundOfNumbers, tornIn } from "../speech/numbers.ts";
import { slowSpeech } from "../speech/slow-speech.ts";
import { type Notice, startApplication } from "./application.ts";
import { checkNotices, type Moment } from "./notices.ts";
import { compare, EVERY_S, LEAD_IN_S, type Microphone } from "./numbers-said.ts";
import { smallDisk } from "./small-disk.ts";

type Status = { id: string; status: string; exportDir?: string; hasMinutes: boolean; error?: string };
type Meeting = { id: string; microphones: Microphone[] };

const CALL_NUMBERS = 8;

const forSeconds = (seconds: number) => new Promise<void>((done) => setTimeout(done, 1000 * seconds));

/** Lives the day, tells what happens, and answers what went wrong; an empty list is a good day. */
export async function liveTheDay(say: (line: string) => void): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), "quorvel-day-"));
  const disk = smallDisk(join(folder, "home"));
  const home = join(folder, "home");
  const server = await startServer({ folder: join(folder, "server") });
  const speech = slowSpeech(folder, {
    perSecond: 0.6,
    loadSeconds: 8,
    trouble: [{ number: 12, does: "die", times: 1 }],
  });
  const { bin, model, vad } = speech.paths;
  const env = { QUORVEL_WHISPER_SERVER: bin, QUORVEL_WHISPER_MODEL: model, QUORVEL_WHISPER_VAD: vad };
  const notices: Notice[] = [];
  const moments: Moment[] = [];
  const meetings: Meeting[] = [];
  const began = Date.now();
  const clock = (at = Date.now()) => new Date(at - began).toISOString().slice(14, 19);
  const happens = (what: Moment["what"], words: string = what) => {
    moments.push({ at: Date.now(), what });
    say(`${clock()}  ${words}`);
  };
  const start = () =>
    startApplication(home, server.url, env, (notice) => {
      notices.push(notice);
      say(`${clock(notice.at)}    “${notice.title}” ${notice.body}`);
    });
  writeFileSync(join(home, "silence.wav"), wavOf(new Uint8Array(32_000)));
  // An edit of the code during the day must not restart it.
  const settings = join(home, "settings/kelo-app");
  mkdirSync(settings, { recursive: true });
  writeFileSync(join(settings, "config.json"), JSON.stringify({ autoRestart: false }));
  happens("start", "the application starts");
  let application = await start();
  let lastNumber = 0;

  /** A sound that goes on with the next hundred. */
  function sound(count = 100): { from: number; file: string } {
    const from = lastNumber + 1;
    lastNumber += count;
    const file = join(folder, `from-${from}.wav`);
    const lead = new Uint8Array(32_000 * LEAD_IN_S);
    const numbers = soundOfNumbers({ from, to: lastNumber, everySeconds: EVERY_S });
    writeFileSync(file, wavOf(Buffer.concat([lead, numbers])));
    return { from, file };
  }
  async function record(goesOn?: Meeting): Promise<Microphone> {
    const { from, file } = sound();
    const asked = goesOn
      ? ({ ask: "continue", sound: file } as const)
      : ({ ask: "record", sound: file } as const);
    const { id, openedAt } = await application.ask<{ id: string; openedAt: number }>(asked);
    const microphone: Microphone = { from, openedAt, endedAt: 0, pauses: [], sleeps: [] };
    if (goesOn) goesOn.microphones.push(microphone);
    else meetings.push({ id, microphones: [microphone] });
    return microphone;
  }
  async function stop(microphone: Microphone): Promise<void> {
    microphone.endedAt = Date.now();
    await application.ask({ ask: "stop" });
  }
  /** A call that is joined and left; its recording begins and ends by itself. */
  async function takeCall(): Promise<void> {
    const { from, file } = sound(CALL_NUMBERS);
    const { id, openedAt } = await application.ask<{ id: string; openedAt: number }>({
      ask: "call",
      sound: file,
    });
    const saidMs = 1000 * (LEAD_IN_S + CALL_NUMBERS * EVERY_S);
    meetings.push({
      id,
      microphones: [{ from, openedAt, endedAt: openedAt + saidMs, pauses: [], sleeps: [] }],
    });
    await forSeconds((openedAt + saidMs - Date.now()) / 1000);
    happens("stop", "the call is left");
    await application.ask({ ask: "hang up" });
    for (let waited = 0; (await statuses()).some(({ status }) => status === "recording"); waited++) {
      if (waited === 20) throw new Error("The recording went on 20 seconds after its call.");
      await forSeconds(1);
    }
  }
  const statuses = () => application.ask<Status[]>({ ask: "status" });
  /** Where more programs want to run than can, a browser's sound has gaps of its own. */
  let wasBusy = false;
  const look = setInterval(() => (wasBusy ||= loadavg()[0]! > availableParallelism()), 10_000);
  async function cleanUp(): Promise<void> {
    clearInterval(look);
    await application.kill().catch(() => {});
    await server.stop();
    const log = join(home, ".quorvel/quorvel.log");
    if (existsSync(log)) copyFileSync(log, join(folder, "application.log"));
    disk.remove();
    say(`        its log: ${join(folder, "application.log")}`);
  }
  // The application has a process group of its own, which Ctrl+C doesn't reach.
  process.once("SIGINT", () => void cleanUp().finally(() => process.exit(130)));

  try {
    happens("record", "a meeting begins; the speech server is slow, and dies at a piece");
    const first = await record();
    await forSeconds(70);
    happens("pause", "a pause of 45 seconds");
    const pause = { from: Date.now(), to: Number.POSITIVE_INFINITY };
    first.pauses.push(pause);
    await application.ask({ ask: "pause" });
    await forSeconds(45);
    happens("resume");
    await application.ask({ ask: "resume" });
    pause.to = Date.now();
    await forSeconds(15);
    happens("end", "End is pressed in the window, and taken back after three seconds");
    await application.ask({ ask: "end" });
    await forSeconds(3);
    await application.ask({ ask: "take end back" });
    await forSeconds(15);

    happens("offline", "the connection is away for two minutes");
    const back = server.control.trouble("*", { cut: "before" });
    server.control.closeStreams();
    await application.ask({ ask: "online", is: false });
    await forSeconds(25);
    happens("stop", "the meeting ends, and the next one begins");
    await stop(first);
    const second = await record();
    await forSeconds(90);
    back();
    await application.ask({ ask: "online", is: true });
    happens("online");

    await forSeconds(20);
    happens("sleep", "the lid is closed for 40 seconds");
    const sleep = { from: Date.now(), to: Number.POSITIVE_INFINITY };
    second.sleeps.push(sleep);
    application.sleep();
    await forSeconds(40);
    application.wake();
    sleep.to = Date.now();
    happens("wake");
    await forSeconds(25);

    happens("kill", "the application is killed and started again");
    second.endedAt = Date.now();
    second.killed = true;
    await application.kill();
    await forSeconds(3);
    application = await start();
    const third = await record(meetings[1]!);
    happens("continue", "the window offers the meeting, and it goes on");
    await forSeconds(25);

    if (disk.fill()) {
      happens("full", "the disk is full for 40 seconds");
      await forSeconds(40);
      disk.free();
      happens("free", "there is room again");
    } else say("        this system makes no disk that could be filled");
    await forSeconds(30);
    happens("stop", "the meeting ends");
    await stop(third);
    happens("record", "a call is joined");
    await takeCall();

    const wrong: string[] = [];
    for (const end = Date.now() + 180_000; ; await forSeconds(1)) {
      const now = await statuses();
      const waits = now.filter(({ status, hasMinutes }) => status !== "done" || !hasMinutes);
      if (waits.length === 0) break;
      if (Date.now() < end) continue;
      for (const { id, status, error } of waits)
        wrong.push(`${id} has no minutes after three minutes: ${status} ${error ?? ""}`);
      break;
    }
    say(`${clock()}  the minutes are there`);
    const ended = await statuses();
    for (const { id, microphones } of meetings) {
      const exportDir = ended.find((one) => one.id === id)?.exportDir;
      const file = exportDir && join(exportDir, "Transcript.md");
      const transcript = file && existsSync(file) ? readFileSync(file, "utf8") : "";
      const heard = numbersIn(transcript);
      say(`        ${id}: ${heard.length} numbers in the transcript`);
      const found = compare(microphones, heard, tornIn(transcript));
      for (const [what, numbers] of Object.entries(found)) {
        if (numbers.length === 0) continue;
        const fault = `${id} ${WORDS[what as keyof typeof found]}: ${numbers.join(", ")}`;
        if (what === "torn" && wasBusy)
          say(`        ${fault}; this computer was too busy to hear everything`);
        else wrong.push(fault);
      }
    }
    if (ended.length !== meetings.length)
      wrong.push(`${ended.length} meetings stand where ${meetings.length} were`);
    wrong.push(...checkNotices(notices, moments).map((fault) => `${clock(fault.at)} ${fault.why}`));
    await application.quit();
    return wrong;
  } finally {
    await cleanUp();
  }
}

const WORDS = {
  missing: "lacks what was said",
  torn: "lacks a part of what was said",
  twice: "has twice",
  outOfOrder: "has out of order",
  unsaid: "holds what was said while nothing should have been recorded",
};
