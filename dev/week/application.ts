import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Clock, Timer } from "../../src/base/clock.ts";
import { pipeline } from "../../src/meetings/testing/test-store.ts";
import { createPlatform } from "../../src/platform/index.ts";
import { startApplication } from "../../src/startup/index.ts";
import type { Computer } from "./computer.ts";
import { type RecorderPage, silentDesktop } from "./silent-desktop.ts";

const BYTES_PER_SECOND = 32_000;

/**
 * The whole application on the week's clock, without a server. Its recorder hears who speaks on the played computer, and
 * what it hears becomes the text of the meeting.
 */
export async function openApplication(home: string, clock: Clock, computer: Computer) {
  const env = { PATH: process.env.PATH, HOME: home, QUORVEL_LIVE_STT: "0", KELOAPP_NOSHIFT: "1" };
  mkdirSync(join(home, "kelo-app"), { recursive: true });
  writeFileSync(
    join(home, "kelo-app/config.json"),
    JSON.stringify({ consentAck: { ts: 1 }, notifyAsked: true, autoRestart: false }),
  );
  const { desktop, begin, ...hands } = silentDesktop(home, () => playRecorder(clock, computer, isPaused));
  const application = startApplication({
    desktop,
    pages: home,
    env,
    clock,
    platform: {
      ...createPlatform("linux", { process: Object.create(process, { env: { value: env } }) }),
      spawnCallHelper: computer.spawn,
    },
  });
  if (!application) throw new Error("Another run has the week's folder.");
  const { store, recording } = application;
  function isPaused(): boolean {
    return store.cur?.paused !== undefined;
  }
  // Speech is heard at once, by no engine that would have to be downloaded.
  store.setEngineWait(null);
  store.pipeline = pipeline(({ pcm }) => Buffer.from(pcm.subarray(0, pcm.indexOf(0))).toString());
  store.setSummarizer(async () => "");
  // Neither is asked for here, and both take longer than the week.
  Object.assign(store.options, { ffmpeg: () => null, makeFollowup: undefined });
  begin();
  return { store, recording, ...hands };
}

/** The recorder's page: each word is a piece. */
function playRecorder(clock: Clock, computer: Computer, isPaused: () => boolean): RecorderPage {
  let ticks: Timer | undefined;
  let say: Parameters<RecorderPage["run"]>[1] = () => {};
  let elapsed = 0;
  let pieces = 0;
  let heardSeconds = 0;
  let heardAt = 0;
  let othersAt: number | undefined;

  function cut(words: string[], isLast = false): void {
    const pcm = words.length > 0 ? Buffer.alloc(BYTES_PER_SECOND) : null;
    pcm?.write(words.join(" "));
    say("m:segment", pieces++, pcm, elapsed - 1, isLast, elapsed);
  }
  function second(): void {
    if (isPaused()) return;
    elapsed++;
    if (computer.speaks()) othersAt = elapsed;
    const words = computer.heard();
    if (words.length > 0) {
      heardSeconds++;
      heardAt = elapsed;
      cut(words);
    }
    say("m:tick", elapsed);
  }

  return {
    run(script, tell) {
      if (/\bbegin\(\)/.test(script)) {
        say = tell;
        say("m:capture", { sys: true, sysError: "" });
        ticks = clock.setInterval(second, 1000);
        return true;
      }
      if (/\bfinish\(\)/.test(script)) {
        clock.clearInterval(ticks);
        cut([], true);
      }
      if (/\broomLevel\(\)/.test(script))
        return {
          seconds: elapsed,
          activeS: heardSeconds,
          quietS: elapsed - heardAt,
          floorDb: -60,
          levelDb: -30,
          peakDb: -30,
          ...(othersAt !== undefined && { othersQuietS: elapsed - othersAt }),
        };
      return undefined;
    },
    gone: () => clock.clearInterval(ticks),
  };
}
