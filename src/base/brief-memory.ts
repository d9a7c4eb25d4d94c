import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { attempt } from "./attempt.ts";

/**
 * Answers a function that frees at once what was used only briefly; it takes about a millisecond. Left alone, the
 * engine lets 32 MB of used buffers lie before it looks at them, newer ones 64, and a long transfer soon has so many.
 */
export function briefMemoryCleaner(): () => void {
  setFlagsFromString("--expose-gc");
  const collect = attempt(() => runInNewContext("gc"));
  // Code that the engine has stored is good only for the flags that it was stored with.
  setFlagsFromString("--no-expose-gc");
  return () => collect?.({ type: "minor" });
}
