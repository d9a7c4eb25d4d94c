import type { RecorderGlobals, RunInPage } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";

/** The moment at which the page was suspended, on its own clock; 0 or absent while it isn't. */
export type PausedPage = RecorderGlobals & { __mpAt?: number };

/** The sound of this last moment is still on its way to the cutter, longer on a busy computer. */
const ON_ITS_WAY_MS = 300;

/** Without its context the page cuts nothing, so the cutter's clock stands still as well. */
const SUSPEND_JS = pageScript((onItsWayMs) => {
  try {
    const page = globalThis as unknown as PausedPage;
    if (!page.ctx || !page.live || page.__mpAt) return false;
    page.__mpAt = performance.now();
    for (const stream of [page.mic, page.sys])
      for (const track of stream?.getAudioTracks() ?? []) track.enabled = false;
    void page.ctx.suspend();
    // The pause may last over lunch, and what was said before it lies nowhere but here. The end of its last word
    // must come along, or it would stand with what is said after the pause.
    setTimeout(() => page.__mpAt && page.seg?.handOver(), onItsWayMs);
    return true;
  } catch {
    return false;
  }
}, ON_ITS_WAY_MS);

/** Takes the pause out of the page's recorded time. A meeting that stops needs only that: `finish` does the rest. */
const resumeJs = (capture: boolean): string =>
  pageScript((captures) => {
    try {
      const page = globalThis as unknown as PausedPage;
      if (!page.__mpAt) return false;
      page.started += performance.now() - page.__mpAt;
      page.__mpAt = 0;
      if (!captures) return true;
      for (const stream of [page.mic, page.sys])
        for (const track of stream?.getAudioTracks() ?? []) track.enabled = true;
      // A meeting that ends at once closes its context first.
      if (page.live) page.ctx?.resume().catch(() => {});
      return true;
    } catch {
      return false;
    }
  }, capture);

/** The pauser's way into the recorder page. */
export function pillRecorder(run: RunInPage) {
  return {
    suspend: async () => (await run(SUSPEND_JS)) === true,
    resume: async (capture = true) => (await run(resumeJs(capture))) === true,
  };
}
