import { attempt } from "../../base/attempt.ts";
import type { Clock, Timer } from "../../base/clock.ts";
import type { Meetings } from "../../meetings/index.ts";
import type { SpeakersState } from "../../record/index.ts";

/** The server needs a while; each wait begins when the last look has ended. */
const LOOKS_AFTER_S = [8, 20, 45, 90, 180, 300, 600];

type SpeakersProgressDeps = {
  store: Pick<Meetings, "load" | "save">;
  clock: Clock;
  /** Reads the meeting again; answers whether the server is done with its speakers. */
  refreshSpeakers(id: string): Promise<boolean>;
};

/** Shows on the meeting how far its speakers are. How they ended is the server's to say, never the upload's. */
export function createSpeakersProgress({ store, clock, refreshSpeakers }: SpeakersProgressDeps) {
  const timers = new Map<string, Timer>();

  function mark(id: string, state: SpeakersState["state"], { isPending = false } = {}): void {
    const meeting = attempt(() => store.load(id));
    // The server's word may have come before the upload's own answer, and it comes only once.
    if (!meeting || meeting.speakers?.state === "done") return;
    const { pending: _, ...speakers } = meeting.speakers ?? { list: [] };
    meeting.speakers = { ...speakers, state, ...(isPending && { pending: true }) };
    store.save(meeting);
  }

  function look(id: string, count = 0): void {
    const seconds = LOOKS_AFTER_S[count];
    clock.clearTimeout(timers.get(id));
    timers.delete(id);
    if (seconds === undefined) return;
    const timer = clock.setTimeout(async () => {
      const isDone = await refreshSpeakers(id).catch(() => false);
      // The recording may have been taken once more meanwhile: that began its own looks.
      if (timers.get(id) !== timer) return;
      if (isDone) timers.delete(id);
      else look(id, count + 1);
    }, seconds * 1000);
    timers.set(id, timer);
  }

  return {
    /** The whole recording lies ready to be sent. */
    ready: (id: string) => mark(id, "uploading", { isPending: true }),
    /** What became of it; "none": it will never be sent. */
    uploaded(id: string, state: string): void {
      const isOver = state === "none" || state === "failed";
      mark(id, isOver ? state : "processing");
      if (!isOver) look(id);
    },
    stop(): void {
      for (const timer of timers.values()) clock.clearTimeout(timer);
      timers.clear();
    },
  };
}
