import type { RecorderGlobals } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";

/**
 * The script that begins capture in a fresh recorder page and goes on where a meeting stopped: its seconds, its
 * pieces and the start of each count from there. Answers whether capture runs.
 */
export function continueJs(elapsed: number, nextIndex: number): string {
  return pageScript(goOn, Math.max(0, Number(elapsed) || 0), Math.max(0, Math.floor(Number(nextIndex)) || 0));
}

async function goOn(elapsed: number, nextIndex: number): Promise<boolean> {
  const page = window as unknown as RecorderGlobals;
  if (!(await page.begin())) return false;
  // Without its cutter the page keeps its own clock: better recorded at the wrong second than not at all.
  if (!page.seg) return true;
  page.started -= elapsed * 1000;
  page.idx = nextIndex;
  page.seg.clock += elapsed;
  page.seg.t0 += elapsed;
  return true;
}
