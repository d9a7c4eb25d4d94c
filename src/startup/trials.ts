import { spawn } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { attempt } from "../base/attempt.ts";
import type { DesktopWindow } from "../desktop/index.ts";
import type { Meetings } from "../meetings/index.ts";
import type { MeetingRecord } from "../record/index.ts";
import type { MeetingWindow } from "../shell/index.ts";
import type { makeRecording } from "./recording.ts";
import type { Run } from "./run.ts";

type Needs = {
  run: Run;
  store: Meetings;
  recording: ReturnType<typeof makeRecording>;
  meetingWindow: MeetingWindow;
};

const DONE_MS = 150_000;

/**
 * What a developer has the application do by itself: record a sound file (`KELOAPP_SELFTEST`, `KELOAPP_AUDIO`), or
 * delete a meeting from its page (`KELOAPP_SELFTEST5`, `KELOAPP_ID`). Pictures and results lie in the named folder,
 * and the application ends. A release has neither switch.
 */
export function runTrials({ run, store, recording, meetingWindow }: Needs): void {
  const { env, clock, log, desktop } = run;
  const forMs = (ms: number) => new Promise<void>((done) => clock.setTimeout(done, ms));
  const picture = async (window: DesktopWindow | null, file: string) => {
    if (window) writeFileSync(file, await window.page.toPicture());
  };

  async function recordFile(folder: string, sound: string): Promise<void> {
    await forMs(2500);
    await recording.startMeeting();
    await forMs(3500);
    const heard = played(sound);
    await forMs(9000);
    await picture(recording.window(), join(folder, "pill.png"));
    await heard;
    await forMs(3000);
    const done = new Promise<MeetingRecord>((resolve) => store.once("done", resolve));
    const stoppedAt = clock.now();
    recording.control.stopMeeting("trial");
    await forMs(1200);
    await picture(meetingWindow.window(), join(folder, "canvas-progress.png"));
    const meeting = await Promise.race([done, forMs(DONE_MS)]);
    const { status, lang, sys, sysError, words, error } = meeting ?? {};
    log.log("selftest.done", { ms: clock.now() - stoppedAt, status, lang, sys, sysError, words, error });
    await forMs(1500);
    meetingWindow.window()?.setBounds({ width: 920, height: 1500 });
    await forMs(800);
    await picture(meetingWindow.window(), join(folder, "canvas-done.png"));
    writeFileSync(join(folder, "result.json"), JSON.stringify(meeting ?? {}, null, 2));
  }

  async function deleteFromPage(folder: string, id: string): Promise<void> {
    await forMs(2500);
    meetingWindow.openCanvas(id);
    await forMs(2500);
    const window = meetingWindow.window();
    await picture(window, join(folder, "before.png"));
    const { exportDir = "", title } = store.load(id);
    const there = () => ({ exported: existsSync(exportDir), stored: existsSync(store.dir(id)) });
    const button = await window?.page.run(`!document.getElementById("delete").hidden`);
    log.log("selftest.before", { ...there(), button });
    void window?.page.run(`document.getElementById("delete").click()`);
    await forMs(3000);
    const root = store.rootOf(exportDir) ?? dirname(exportDir);
    const index = attempt(() => readFileSync(join(root, "Index.md"), "utf8")) ?? "";
    log.log("selftest.after", {
      ...there(),
      closed: meetingWindow.window() === null,
      indexed: index.includes(title),
      left: store.list().length,
    });
  }

  const [record, remove] = [env.KELOAPP_SELFTEST, env.KELOAPP_SELFTEST5];
  const trial =
    record && env.KELOAPP_AUDIO
      ? recordFile(record, env.KELOAPP_AUDIO)
      : remove && env.KELOAPP_ID
        ? deleteFromPage(remove, env.KELOAPP_ID)
        : undefined;
  void trial
    ?.catch((error: unknown) => log.error("selftest.failed", { message: String(error).slice(0, 160) }))
    .then(() => desktop.app.quit());
}

/** `KELOAPP_SHOT` names a file for a picture of the meeting page once it has settled; the application then ends. */
export function pictureOfPage({ env, clock, marker, desktop }: Run, window: () => DesktopWindow | null) {
  const file = env.KELOAPP_SHOT;
  if (!file) return undefined;
  return () =>
    clock.setTimeout(() => {
      window()?.setBounds({ width: 920, height: 1100 });
      clock.setTimeout(async () => {
        const picture = await window()?.page.toPicture();
        if (picture) writeFileSync(file, picture);
        marker.clean("debug");
        desktop.app.exit(0);
      }, 900);
    }, 3500);
}

/** Resolves when the sound has been played, or can't be. */
const played = (sound: string) =>
  new Promise<void>((done) =>
    spawn("/usr/bin/afplay", ["-v", "0.5", sound], { stdio: "ignore" })
      .on("error", () => done())
      .on("exit", () => done()),
  );
