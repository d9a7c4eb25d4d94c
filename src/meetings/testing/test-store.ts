import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { movedClock } from "../../base/testing/moved-clock.ts";
import { tempFolder } from "../../base/testing/temp-folder.ts";

import { Meetings } from "../meetings.ts";
import type { LivePipeline, MeetingsOptions } from "../options.ts";

/** A speech pipeline that hears nothing and is always ready. */
export const deafPipeline: LivePipeline = {
  whisper: undefined,
  hold: async () => true,
  release() {},
  warm: async () => true,
  stop() {},
  transcribe: async () => ({ lang: "", lines: [], engine: "whisper-warm" }),
};

/**
 * A store in a temporary folder, with a clock that the test moves and a list of what was logged. Options given
 * replace these; `home` opens a second store over the first one's files.
 */
export function testStore(
  t: { after(run: () => void): void },
  given: Partial<MeetingsOptions> & { home?: string; Store?: typeof Meetings } = {},
) {
  const { home = tempFolder(t), Store = Meetings, ...options } = given;
  const clock = movedClock(new Date(2026, 10, 3, 21, 36, 45).getTime());
  const logged: { ev: string; [field: string]: unknown }[] = [];
  const brain = join(home, "brain");
  mkdirSync(brain, { recursive: true });
  const store = new Store({
    root: join(home, "meetings"),
    discarded: join(home, "discarded"),
    spool: join(home, "spool"),
    notes: { DIR: brain, note() {} },
    clock,
    log: (record) => logged.push(record),
    release: () => false,
    ffmpeg: () => null,
    createLive: () => deafPipeline,
    summarizer: async () => {
      throw new Error("no model in this test");
    },
    ...options,
  });
  return { store, clock, logged, home };
}
