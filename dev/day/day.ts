import { copyFileSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { availableParallelism, loadavg, tmpdir } from "node:os";
import { join } from "node:path";
import { wavOf } from "../../src/base/wav.ts";
import { startServer } from "../server/start-server.ts";
import { soundOfNumbers } from "../speech/numbers.ts";
import { slowSpeech } from "../speech/slow-speech.ts";
import { type Notice, startApplication } from "./application.ts";
import type { Moment } from "./notices.ts";
import { EVERY_S, LEAD_IN_S, type Microphone, type Span } from "./numbers-said.ts";
import { type Answers, faultsOfOthers, OTHERS_LATER_MS, type OthersHeard } from "./others.ts";
import { smallDisk } from "./small-disk.ts";
import { faultsOf, type RecordedMeeting, type RecordedTime, type Status } from "./verdict.ts";

const CALL_NUMBERS = 20;

export const forSeconds = (seconds: number) => new Promise<void>((done) => setTimeout(done, 1000 * seconds));

/**
 * A person's day with the application: each thing that happens to them is a call here. It is noted with its time, so
 * that `verdict` knows what had to be recorded and which notices were true.
 */
export async function beginDay(say: (line: string) => void) {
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
  const meetings: RecordedMeeting[] = [];
  const times: RecordedTime[] = [];
  const wrong: string[] = [];
  let lastNumber = 0;
  let goOnline = () => {};

  const began = Date.now();
  const clock = (at = Date.now()) => new Date(at - began).toISOString().slice(14, 19);
  const happens = (what: Moment["what"], words: string = what) => {
    moments.push({ at: Date.now(), what });
    say(`${clock()}  ${words}`);
  };
  /** Where more programs want to run than can, a browser's sound has gaps of its own. */
  let wasBusy = false;
  const look = setInterval(() => (wasBusy ||= loadavg()[0]! > availableParallelism()), 10_000);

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
  const statuses = () => application.ask<Status[]>({ ask: "status" });

  function sound(from: number, count: number, step = 1): Buffer {
    const lead = new Uint8Array(32_000 * LEAD_IN_S);
    const to = from + step * (count - 1);
    return Buffer.concat([lead, soundOfNumbers({ from, to, step, everySeconds: EVERY_S })]);
  }

  /**
   * Begins to hear as a person asks for it, or a call; answers what its microphone will be told: the next numbers. Where
   * others speak, too, each side says every other one.
   */
  async function hear(
    ask: "record" | "continue" | "call",
    count = 100,
    answers?: Answers,
  ): Promise<Microphone> {
    const from = lastNumber + 1;
    const step = answers ? 2 : 1;
    lastNumber += step * count;
    const file = join(folder, `from-${from}.wav`);
    writeFileSync(file, wavOf(sound(from, count, step)));
    const { id, openedAt } = await application.ask<{ id: string; openedAt: number }>({
      ask,
      sound: file,
      // Who has left a call doesn't hear them any more.
      ...(answers && { others: { answers, sound: sound(from + 1, count - 1, step).toString("base64") } }),
    });
    const microphone: Microphone = { from, step, openedAt, endedAt: 0, pauses: [], sleeps: [] };
    const known = meetings.find((meeting) => meeting.id === id);
    if (known) known.microphones.push(microphone);
    else meetings.push({ id, microphones: [microphone] });
    return microphone;
  }
  const microphone = () => meetings.at(-1)!.microphones.at(-1)!;

  /** The meeting ends: what the others said belongs into its transcript as far as the computer played it. */
  async function hearOthers({ from, step, openedAt, endedAt }: Microphone, answers: Answers): Promise<void> {
    const told = await application.ask<OthersHeard>({ ask: "others" });
    wrong.push(...faultsOfOthers(told, answers));
    const ends = [openedAt, ...told.heard.map(({ to }) => to)];
    const begins = [...told.heard.map((span) => span.from), Number.POSITIVE_INFINITY];
    meetings.at(-1)!.microphones.push({
      from: from + 1,
      ...(step && { step }),
      openedAt: openedAt + OTHERS_LATER_MS,
      endedAt,
      pauses: ends.map((end, i) => ({ from: end, to: begins[i]! })),
      sleeps: [],
    });
  }
  const fromNow = (): Span => ({ from: Date.now(), to: Number.POSITIVE_INFINITY });

  /** On the computer's clock it takes so many hours more. */
  async function closeLid(seconds: number, hours = 0): Promise<void> {
    happens("sleep", `the lid is closed for ${hours ? `${hours} hours` : `${seconds} seconds`}`);
    const sleep = fromNow();
    microphone().sleeps.push(sleep);
    application.sleep();
    await forSeconds(seconds);
    application.wake();
    sleep.to = Date.now();
    happens("wake");
    await application.ask({ ask: "wake", hours });
  }

  return {
    async record(words: string): Promise<void> {
      happens("record", words);
      await hear("record");
    },
    /** A meeting in which others speak through the computer. */
    async recordOthers(words: string, seconds: number, answers: Answers): Promise<void> {
      happens("record", words);
      const own = await hear("record", 100, answers);
      await forSeconds(seconds);
      own.endedAt = Date.now();
      await hearOthers(own, answers);
      happens("stop", "the meeting ends");
      await application.ask({ ask: "stop" });
    },
    /** The window offers a meeting that was interrupted. */
    async goOn(words: string): Promise<void> {
      await hear("continue");
      happens("continue", words);
    },
    async stop(words: string): Promise<void> {
      happens("stop", words);
      microphone().endedAt = Date.now();
      await application.ask({ ask: "stop" });
    },
    async pause(words: string): Promise<void> {
      happens("pause", words);
      microphone().pauses.push(fromNow());
      await application.ask({ ask: "pause" });
    },
    async resume(): Promise<void> {
      happens("resume");
      await application.ask({ ask: "resume" });
      microphone().pauses.at(-1)!.to = Date.now();
    },
    async pressEnd(words: string): Promise<void> {
      happens("end", words);
      await application.ask({ ask: "end" });
    },
    takeEndBack: () => application.ask({ ask: "take end back" }),
    async loseConnection(words: string): Promise<void> {
      happens("offline", words);
      goOnline = server.control.trouble("*", { cut: "before" });
      server.control.closeStreams();
      await application.ask({ ask: "online", is: false });
    },
    async findConnection(): Promise<void> {
      goOnline();
      await application.ask({ ask: "online", is: true });
      happens("online");
    },
    closeLid: (seconds: number) => closeLid(seconds),
    /** Everybody goes home, and nobody presses End: by the next morning the meeting has ended. */
    async leaveRecording(): Promise<void> {
      await closeLid(12, 15);
      // It is heard until the system tells that it has woken.
      microphone().endedAt = Date.now();
      happens("stop", "the meeting has ended meanwhile");
    },
    async killAndStart(): Promise<void> {
      happens("kill", "the application is killed and started again");
      times.push(await application.ask({ ask: "time" }));
      Object.assign(microphone(), { endedAt: Date.now(), killed: true });
      await application.kill();
      await forSeconds(3);
      application = await start();
    },
    async fillDisk(seconds: number): Promise<void> {
      if (!disk.fill()) {
        say("        this system makes no disk that could be filled");
        return;
      }
      happens("full", `the disk is full for ${seconds} seconds`);
      await forSeconds(seconds);
      disk.free();
      happens("free", "there is room again");
    },
    /** A call that is joined and left; its recording begins and ends by itself. */
    async takeCall(words: string, answers: Answers): Promise<void> {
      happens("record", words);
      const call = await hear("call", CALL_NUMBERS, answers);
      call.endedAt = call.openedAt + 1000 * (LEAD_IN_S + CALL_NUMBERS * EVERY_S);
      await forSeconds((call.endedAt - Date.now()) / 1000);
      await hearOthers(call, answers);
      happens("stop", "the call is left");
      // Its recording goes on until the silence is sure, and no notice of its end is true before.
      const end = moments.at(-1)!;
      await application.ask({ ask: "hang up" });
      for (let waited = 0; (await statuses()).some(({ status }) => status === "recording"); waited++) {
        if (waited === 40) throw new Error("The recording went on 40 seconds after its call.");
        end.at = Date.now();
        await forSeconds(1);
      }
    },
    /** Waits for the minutes, and answers what went wrong. */
    async verdict(): Promise<string[]> {
      const isOver = ({ status, hasMinutes }: Status) => status === "done" && hasMinutes;
      const end = Date.now() + 180_000;
      while (!(await statuses()).every(isOver) && Date.now() < end) await forSeconds(1);
      say(`${clock()}  the day is over`);
      const stand = await statuses();
      times.push(await application.ask({ ask: "time" }));
      await application.quit();
      return [...wrong, ...faultsOf({ meetings, times, stand, notices, moments, wasBusy, clock, say })];
    },
    /** Leaves only the log. */
    async cleanUp(): Promise<void> {
      clearInterval(look);
      await application.kill().catch(() => {});
      await server.stop();
      const log = join(home, ".quorvel/quorvel.log");
      if (existsSync(log)) copyFileSync(log, join(folder, "application.log"));
      disk.remove();
      say(`        its log: ${join(folder, "application.log")}`);
    },
  };
}
