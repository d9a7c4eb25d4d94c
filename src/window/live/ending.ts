import type { Timer } from "../../base/clock.ts";
import type { MeetingRecord } from "../../record/index.ts";
import { type EndPress, endPress } from "../../recorder/index.ts";
import type { EndingView } from "../../ui/index.ts";
import { RECORDING_TEXT } from "../../words/safeguards.ts";
import type { WindowContext } from "../context.ts";
import { failureCode, info } from "../notices.ts";

type Stopped = ReturnType<WindowContext["recording"]["stop"]>;

/**
 * The End button. For a few seconds it can be taken back: the recorder hears on, but nothing is cut or sent, and
 * whether the recording was only a slip is measured at the press.
 */
export function createEnding(context: WindowContext) {
  const { store, clock, recording, screen, slices, log } = context;
  const { undoMs } = recording;
  let open: { id: string; press: EndPress; timer: Timer } | null = null;

  const isOpenFor = (meeting: MeetingRecord | null): boolean =>
    open !== null && meeting?.status === "recording" && meeting.id === open.id;

  /** Ends the time in which End can be taken back, and answers what was pressed. */
  function drop() {
    const was = open;
    open = null;
    clock.clearTimeout(was?.timer);
    return was;
  }

  function endNow(press?: EndPress): Stopped {
    const stopped = recording.stop(press);
    if (stopped === "too_short") {
      screen.notice = info("too_short", RECORDING_TEXT.tooShort.en);
      screen.view = "home";
    }
    return stopped;
  }

  /** The time to take End back is over: the recording really ends. */
  function close(): Stopped {
    const was = open;
    // The tray, a guest's limit or a long silence may have ended it meanwhile.
    const isRunning = isOpenFor(store.cur);
    drop();
    if (!was) return false;
    let stopped: Stopped = false;
    try {
      if (isRunning) stopped = endNow(was.press);
      log(isRunning ? "end-window-closed" : "end-window-superseded", { tooShort: was.press.tooShort });
    } catch (error) {
      log("end-window-failed", { code: failureCode(error) });
      // The meeting goes on, so it must be heard again, and the person must know.
      void recording.release().catch(() => {});
      context.fail(error);
    }
    context.push();
    return stopped;
  }

  async function end(now: boolean): Promise<Stopped | "ending"> {
    const canUndo = () => !now && undoMs > 0 && store.cur?.status === "recording";
    // The minutes must know the answers to cards that are still held back. While End can be taken back, they have time.
    if (canUndo() && !isOpenFor(store.cur)) slices.cards.flushCards();
    else await slices.cards.flushAndWait();
    screen.notice = null;
    const { cur } = store;
    if (isOpenFor(cur)) return now ? close() : "ending";
    drop();
    const press = endPress(cur, clock.now());
    if (!cur || !canUndo()) return endNow(cur ? press : undefined);

    open = { id: cur.id, press, timer: clock.setTimeout(close, undoMs) };
    void recording.hold().catch(() => {});
    screen.view = "live";
    log("end-window-opened");
    return "ending";
  }

  return {
    end,
    async undo(): Promise<boolean> {
      if (!isOpenFor(store.cur)) return false;
      drop();
      screen.notice = null;
      log("end-window-undone");
      await recording.release().catch(() => {});
      return true;
    },
    view(meeting: MeetingRecord): EndingView | null {
      if (!open || !isOpenFor(meeting)) return null;
      const elapsedMs = Math.min(undoMs, Math.max(0, clock.now() - open.press.at));
      return { ms: undoMs, elapsedMs, secondsLeft: Math.ceil((undoMs - elapsedMs) / 1000) };
    },
    /** The application ends: the next run finishes the meeting, without asking whether it was over. */
    keep(): void {
      const { cur } = store;
      if (!cur || !isOpenFor(cur)) return;
      drop();
      cur.lastSeg = true;
      store.saveQuietly(cur);
    },
  };
}
