import type { RecorderGlobals } from "./page-globals.ts";
import { pageScript } from "./page-script.ts";

/**
 * End can be taken back for a few seconds. Until then nothing may be cut, recorded or sent, and nothing may be
 * lost: the blocks of sound wait before the cutter. Passing → holding → passing again, or closed for good.
 */
type Holder = {
  port: MessagePort;
  /** The page's own handler of a block. */
  handler: ((event: MessageEvent<Float32Array>) => unknown) | null;
  /** The blocks held back; null while they pass. */
  held: MessageEvent<Float32Array>[] | null;
  samples: number;
  closed: boolean;
};
type EndingPage = RecorderGlobals & { __endWin?: Holder };

const RATE = 16_000;
/** One minute is far more than the time to take End back. */
const CAP = 60 * RATE;

/** The page's holder, installed before the cutter when its port has none; undefined without a mixer. */
function holderOf(page: EndingPage, cap: number): Holder | undefined {
  const port = page.node?.port;
  if (!port) return undefined;
  if (page.__endWin?.port === port) return page.__endWin;
  const holder: Holder = { port, handler: port.onmessage, held: null, samples: 0, closed: false };
  port.onmessage = (event) => {
    if (holder.closed) return;
    if (!holder.held) holder.handler?.call(port, event);
    else if (holder.samples < cap) {
      holder.held.push(event);
      holder.samples += event.data.length;
    }
  };
  page.__endWin = holder;
  return holder;
}

/** Holds the sound back from now on; answers whether it does. */
export const HOLD_JS = pageScript(
  (install, cap) => {
    try {
      const page = globalThis as unknown as EndingPage;
      const holder = page.live ? install(page, cap) : undefined;
      if (!holder || holder.closed) return false;
      holder.held ??= [];
      return true;
    } catch {
      return false;
    }
  },
  holderOf,
  CAP,
);

/** Gives the cutter what was held, before anything newer can reach it; answers its seconds. */
export const RELEASE_JS = pageScript((rate) => {
  try {
    const holder = (globalThis as unknown as EndingPage).__endWin;
    if (!holder?.held || holder.closed) return 0;
    const { held, samples } = holder;
    holder.held = null;
    holder.samples = 0;
    for (const event of held) holder.handler?.call(holder.port, event);
    return samples / rate;
  } catch {
    return 0;
  }
}, RATE);

/** Throws away what was held and lets nothing more through; answers the seconds dropped. */
export const DROP_JS = pageScript(
  (install, cap, rate) => {
    try {
      const holder = install(globalThis as unknown as EndingPage, cap);
      if (!holder) return 0;
      const { samples } = holder;
      holder.held = null;
      holder.samples = 0;
      holder.closed = true;
      return samples / rate;
    } catch {
      return 0;
    }
  },
  holderOf,
  CAP,
  RATE,
);
